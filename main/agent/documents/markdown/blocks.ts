/* The Markdown that reports and letters are written in, as the blocks of a page. Each line is a paragraph of its own. */

import { LINK } from './link.ts'

export interface Span {
  text: string
  isBold?: boolean
  isItalic?: boolean
  isCode?: boolean
  link?: string | undefined
}

export type Block =
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'paragraph' | 'quote'; text: string }
  | { kind: 'bullet'; depth: number; text: string }
  /** `start` is the number of the first item of its list. */
  | { kind: 'number'; depth: number; text: string; list: number; start: number }
  | { kind: 'rule' }
  | { kind: 'code'; lines: string[] }
  /** All rows are as long as the head. */
  | { kind: 'table'; head: string[]; rows: string[][] }

const HEADING = /^(#{1,6})\s+(.+)$/
const BULLET = /^[-*+]\s+(.+)$/
const NUMBERED = /^([0-9٠-٩۰-۹]{1,9})[.)]\s+(.+)$/
const RULE = /^(?:---|\*\*\*|___)$/
const FENCE = /^\s*```/
const ROW = /^\s*\|/
const SEPARATOR = /^\s*\|?(?:\s*:?-+:?\s*\|)*\s*:?-*:?\s*$/

export function blocksFromMarkdown(markdown: string): Block[] {
  const blocks: Block[] = []
  const lists = new Lists()
  const lines = markdown.split(/\r\n?|\n/)
  /** The lines from here on, up to the first that ends them. */
  const take = (from: number, isEnd: (line: string) => boolean): string[] => {
    let end = from
    while (end < lines.length && !isEnd(lines[end] ?? '')) end++
    return lines.slice(from, end)
  }

  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? ''
    const text = line.trim()
    const [, bullet] = BULLET.exec(text) ?? []
    const [, digits, numbered] = NUMBERED.exec(text) ?? []
    const [, signs, heading] = HEADING.exec(text) ?? []

    if (bullet) blocks.push({ kind: 'bullet', text: bullet, depth: lists.bullet(indentOf(line)) })
    else if (digits && numbered)
      blocks.push({ kind: 'number', text: numbered, ...lists.number(indentOf(line), numberIn(digits)) })
    else lists.interrupt(line)
    if (bullet || numbered || text === '') continue

    if (FENCE.test(line)) {
      const code = take(at + 1, (other) => FENCE.test(other))
      blocks.push({ kind: 'code', lines: code })
      at += code.length + 1
    } else if (ROW.test(line) && text.length > 1 && (text.endsWith('|') || isSeparator(lines[at + 1]))) {
      const rows = take(at, (other) => !ROW.test(other))
      blocks.push(...tableOf(rows))
      at += rows.length - 1
    } else if (signs && heading) blocks.push({ kind: 'heading', level: signs.length, text: heading })
    else if (text.startsWith('>')) blocks.push({ kind: 'quote', text: text.replace(/^>\s?/, '') })
    else if (RULE.test(text)) blocks.push({ kind: 'rule' })
    else blocks.push({ kind: 'paragraph', text })
  }
  return blocks
}

const isSeparator = (line = ''): boolean => line.includes('-') && ROW.test(line) && SEPARATOR.test(line)

/** The line under the head is not shown. A row that is longer than the head makes the table wider. */
function tableOf(lines: string[]): Block[] {
  const rows = lines
    .filter((line, index) => index > 1 || !isSeparator(line))
    .map((line) =>
      line
        .trim()
        .replace(/^\||\|$/g, '')
        .split('|'),
    )
  const width = rows.reduce((most, cells) => Math.max(most, cells.length), 0)
  const [head, ...body] = rows.map((cells) =>
    Array.from({ length: width }, (_, column) => cells[column]?.trim() ?? ''),
  )
  return head ? [{ kind: 'table', head, rows: body }] : []
}

/** How deep the items stand, and which of them are counted together. */
class Lists {
  #indents: number[] = []
  /** By depth, the list that was counted there last. */
  #numbers: { list: number; start: number; next: number; isOpen: boolean }[] = []
  #count = 0

  bullet(indent: number): number {
    const depth = this.#depthOf(indent)
    const beside = this.#numbers[depth]
    if (beside) beside.isOpen = false
    return depth
  }

  /** A list goes on behind whatever stood between, when the item has its next number. */
  number(indent: number, value: number): { depth: number; list: number; start: number } {
    const depth = this.#depthOf(indent)
    const before = this.#numbers[depth]
    const isNext = before && (before.isOpen || before.next === value)
    const counted = isNext ? before : { list: this.#count++, start: value, next: value }
    this.#numbers[depth] = { ...counted, next: counted.next + 1, isOpen: true }
    return { depth, list: counted.list, start: counted.start }
  }

  interrupt(line: string): void {
    for (const number of this.#numbers) if (number) number.isOpen = false
    if (/^\S/.test(line)) this.#indents = []
  }

  /** An item further in begins a list of its own; one further out ends those that were open below it. */
  #depthOf(indent: number): number {
    while (indent < (this.#indents.at(-1) ?? 0)) this.#indents.pop()
    if (indent > (this.#indents.at(-1) ?? -1)) this.#indents.push(indent)
    const depth = Math.min(this.#indents.length, DEEPEST) - 1
    this.#numbers.length = Math.min(this.#numbers.length, depth + 1)
    return depth
  }
}

const DEEPEST = 3

const indentOf = (line: string): number => line.replaceAll('\t', '    ').search(/\S/)

/** Arabic and Persian digits stand in the order of ours. */
const numberIn = (digits: string): number =>
  Number(digits.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) & 0xf)))

const EMPHASIS = /`([^`]+)`|\*\*(.+?)\*\*(?!\*)|\*(?!\s)([^*]+)(?<!\s)\*/
const MARKS = new RegExp(`${EMPHASIS.source}|${LINK.source}`, 'g')

/** What is written in bold, in italics, as code or as a link. */
export function spansOf(text: string, style: Omit<Span, 'text'> = {}): Span[] {
  const spans: Span[] = []
  let end = 0
  for (const found of text.matchAll(MARKS)) {
    const [whole, code, bold, italic, label, link] = found
    spans.push({ ...style, text: text.slice(end, found.index) })
    if (code) spans.push({ ...style, text: code, isCode: true })
    else if (bold) spans.push(...spansOf(bold, { ...style, isBold: true }))
    else if (italic) spans.push(...spansOf(italic, { ...style, isItalic: true }))
    else if (label) spans.push(...spansOf(label, { ...style, link }))
    end = found.index + whole.length
  }
  return [...spans, { ...style, text: text.slice(end) }].filter((span) => span.text !== '')
}
