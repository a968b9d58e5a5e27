/**
 * Whatever can't be seen or turns the line around: control and direction characters, and blanks that look like the
 * common one. Joiners belong to Persian words and to emoji; beside a Latin letter they hide.
 */
const HIDDEN =
  /(?!\r\n|[\n\t \u200c\u200d]|\p{VS})[\p{Cc}\p{DI}\p{Z}]|[\u200c\u200d](?=[!-~])|(?<=[!-~])[\u200c\u200d]/gu
const MANY_BLANKS = /[ \t]{60,}/g
const MANY_LINES = /\n(?:[ \t]*\r?\n){4,}/g

/** A text from elsewhere as a person must see it before they trust it, with marks for what would disguise it. */
export const visibleText = (text: string): string =>
  text
    .replace(HIDDEN, (hidden) => `⟨U+${hidden.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}⟩`)
    .replace(MANY_BLANKS, (blanks) => ` ⟨␣ × ${blanks.length}⟩ `)
    .replace(MANY_LINES, (lines) => `\n⟨↵ × ${lines.split('\n').length - 2}⟩\n`)
