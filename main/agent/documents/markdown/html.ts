/* Markdown as the markup of a page that is printed or opened in a browser. */

import { escapeHtml } from '../../../../shared/base/text.ts'
import { LINK } from './link.ts'

const HEADING = /^(#{1,6})\s+(.+)$/
const NUMBERED = /^(\d+)[.)]\s+(.+)$/
const BULLET = /^[-*+]\s+(.+)$/
const RULE = /^(?:---|\*\*\*|___)$/
/**
 * Counts the open lists, so an item that is indented further than the third list joins that one.
 */
const MAX_DEPTH = 3

/** Each line stands for itself. The title of the page is its first heading, so that "#" is the second. */
export function markdownToHtmlHtml(markdown: string): string {
  const page = new Page()
  let isCode = false
  for (const source of markdown.replaceAll('\r\n', '\n').split('\n')) {
    // Leading blanks are kept here because their number is the indent of an item; a tab counts as
    // one. Code is written from `source`, with its blanks untouched.
    const line = source.trimEnd()
    const text = line.trimStart()
    if (text.startsWith('```')) {
      // Buffered rows and open lists have to be written before the code begins.
      page.endBlocks()
      page.add(isCode ? '</code></pre>' : '<pre><code>')
      isCode = !isCode
    } else if (isCode) page.add(escapeHtml(source))
    else if (text === '') page.endBlocks()
    else if (text.startsWith('|') && text.endsWith('|')) page.row(cellsOf(text))
    else addLine(page, text, line.length - text.length)
  }
  // Rows are only collected until something ends the table, so a table on the last line would be
  // lost without this.
  page.endBlocks()
  // A fence that was never closed still gets its end tags.
  if (isCode) page.add('</code></pre>')
  return page.pieces.join('\n')
}

function addLine(page: Page, text: string, indent: number): void {
  // The waiting rows come before this line in the text, so they must be written first. Lists stay
  // open here, since the line may be their next item.
  page.endTable()
  const [, number, numbered] = NUMBERED.exec(text) ?? []
  const [, bullet] = BULLET.exec(text) ?? []
  if (numbered) page.item('ol', indent, inline(numbered), Number(number))
  else if (bullet) page.item('ul', indent, inline(bullet))
  else {
    page.endLists()
    page.add(blockOf(text))
  }
}

function blockOf(text: string): string {
  const [, signs, heading] = HEADING.exec(text) ?? []
  if (signs && heading) {
    // One sign gives h2, five give h6, and six are held at h6.
    const tag = `h${Math.min(signs.length + 1, 6)}`
    return `<${tag}>${inline(heading)}</${tag}>`
  }
  if (text.startsWith('>')) return `<blockquote>${inline(text.replace(/^>\s?/, ''))}</blockquote>`
  return RULE.test(text) ? '<hr/>' : `<p>${inline(text)}</p>`
}

type ListTag = 'ol' | 'ul'

/** What has been written, and what is still open. */
class Page {
  readonly pieces: string[] = []
  #rows: string[][] = []
  /** From the outermost list to the one that takes the next item. */
  #lists: { tag: ListTag; indent: number; isInItem: boolean }[] = []

  add(piece: string): void {
    this.pieces.push(piece)
  }

  row(cells: string[]): void {
    // A line of dashes is dropped wherever it stands in the table. It takes two dashes in each
    // cell, so "| - | - |" remains a row.
    if (!cells.every((cell) => /^:?-{2,}:?$/.test(cell))) this.#rows.push(cells)
  }

  /**
   * Closes the lists that are indented further than the item, then goes on with the last one,
   * nests a new one or replaces it. For "- a", "  1. b", "- c" the indent 2 opens an `ol` inside
   * the `ul`, and the indent 0 closes it again. The outermost list is not closed for its indent.
   * `number` matters only when a list is opened.
   */
  item(tag: ListTag, indent: number, markup: string, number = 1): void {
    while (this.#lists.length > 1 && indent < (this.#lists.at(-1)?.indent ?? 0)) this.#endList()
    const list = this.#lists.at(-1)
    const isDeeper = list !== undefined && indent > list.indent && this.#lists.length < MAX_DEPTH
    // `list` still points to the list closed here, so the next line sees the other tag and opens
    // the replacement.
    if (list && !isDeeper && list.tag !== tag) this.#endList()
    if (!list || isDeeper || list.tag !== tag) this.#openList(tag, indent, number)
    this.add(`<li>${markup}</li>`)
  }

  /** A list that was interrupted goes on with its numbers. A deeper one belongs to the item above it. */
  #openList(tag: ListTag, indent: number, number: number): void {
    const isInItem = this.#lists.length > 0 && (this.pieces.at(-1)?.endsWith('</li>') ?? false)
    // Takes the end tag off the item written last, so that the new list lands inside it.
    // `isInItem` makes `#endList` put the tag back.
    if (isInItem) this.pieces.push((this.pieces.pop() ?? '').slice(0, -'</li>'.length))
    this.#lists.push({ tag, indent, isInItem })
    this.add(tag === 'ol' && number !== 1 ? `<ol start="${number}">` : `<${tag}>`)
  }

  #endList(): void {
    const list = this.#lists.pop()
    if (list) this.add(`</${list.tag}>${list.isInItem ? '</li>' : ''}`)
  }

  endLists(): void {
    while (this.#lists.length > 0) this.#endList()
  }

  endTable(): void {
    const [head, ...body] = this.#rows
    // Emptied before writing, so a second call finds no rows and adds nothing.
    this.#rows = []
    if (!head) return
    const cells = (row: string[], tag: string) =>
      row.map((cell) => `<${tag}>${inline(cell)}</${tag}>`).join('')
    this.add(`<table><thead><tr>${cells(head, 'th')}</tr></thead><tbody>`)
    for (const row of body) this.add(`<tr>${cells(row, 'td')}</tr>`)
    this.add('</tbody></table>')
  }

  endBlocks(): void {
    this.endTable()
    this.endLists()
  }
}

/**
 * Takes one bar off each end and no more, so an empty cell at the edge survives: "|a||" gives "a"
 * and "".
 */
export const cellsOf = (row: string): string[] =>
  row
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())

/**
 * Escaping has to come first, or it would turn the tags added below into text. Bold goes before
 * italics, so that its double stars are gone when single ones are looked for.
 */
const inline = (text: string): string =>
  escapeHtml(text)
    .replace(/`([^`]+)`/g, '<code>$1</code>')
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
    .replace(/(^|[^*])\*([^*\n]+)\*/g, '$1<em>$2</em>')
    .replace(LINK, (_, label: string, target: string) =>
      runsCode(target) ? label : `<a href="${target}">${label}</a>`,
    )

/** Browsers pass over blanks and control characters in a scheme. */
const runsCode = (target: string) =>
  /^(?:javascript|vbscript|data):/i.test(target.replace(/[\s\p{Cc}]/gu, ''))
