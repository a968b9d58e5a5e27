/** The beginning of a text that is too long, with a mark below it. */
export const clipText = (text: string, limit: number): string =>
  text.length > limit ? `${text.slice(0, limit)}\n…[truncated]` : text

/** A text in one line, cut at the limit. */
export const oneLine = (text: string, limit = Number.POSITIVE_INFINITY): string =>
  text.replace(/\s+/g, ' ').trim().slice(0, limit)

/** What should be a text; empty for anything else. */
export const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')

/** What should be a text, without the blanks around it; empty for anything else. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** A text as it stands in HTML, between tags as well as in an attribute. */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (mark) => ENTITIES[mark] ?? mark)

/** A Markdown code block. Its fence is longer than any inside, so the content cannot end it. */
export function fenced(content: string, language = ''): string {
  const longest = (content.match(/`+/g) ?? []).reduce((length, run) => Math.max(length, run.length), 2)
  const fence = '`'.repeat(longest + 1)
  return `${fence}${language}\n${content}\n${fence}`
}

/** A text that grows by thousands of small pieces. Simply added up, each would stay in memory beside the text. */
export class GrowingText {
  private whole = ''
  private pieces: string[] = []

  add(piece: string): void {
    if (this.pieces.push(piece) === 1000) this.gather()
  }

  toString(): string {
    this.gather()
    return this.whole
  }

  private gather(): void {
    this.whole += this.pieces.join('')
    this.pieces = []
  }
}
