type Press = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>

/** What a Latin keyboard writes there, where that is no letter and no digit. */
const SIGNS: Readonly<Record<string, string>> = {
  Backquote: '`',
  Backslash: '\\',
  BracketLeft: '[',
  BracketRight: ']',
  Comma: ',',
  Equal: '=',
  Minus: '-',
  Period: '.',
  Quote: "'",
  Semicolon: ';',
  Slash: '/',
}

/**
 * The pressed key as a Latin keyboard names it: what it writes, or its place while the keyboard writes Arabic, Russian
 * or another script. A letter is small without Shift.
 */
export const keyName = (press: Press): string => (isForeign(press) && nameOfPlace(press)) || press.key

/** All Latin letters lie below the Greek ones, which begin at U+0370. */
const isForeign = ({ key, code, shiftKey }: Press): boolean =>
  key >= '\u0370' ||
  // With Shift, an Arabic keyboard has brackets and commas where others have capitals.
  (shiftKey && code.startsWith('Key') && /^[^\p{L}]$/u.test(key))

function nameOfPlace({ code, shiftKey }: Press): string | undefined {
  const [, letter, digit] = code.match(/^(?:Key([A-Z])|Digit(\d))$/) ?? []
  if (letter) return shiftKey ? letter : letter.toLowerCase()
  return digit ?? SIGNS[code]
}
