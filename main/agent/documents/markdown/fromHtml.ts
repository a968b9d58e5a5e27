import { HTMLElement, type Node, NodeType, parse } from 'node-html-parser'

/**
 * What a page says, as Markdown, for formats that have no HTML. Import it where a document is made and not before: it
 * brings a parser along.
 */
export function markdownFromHtml(html: string): string {
  return blocksIn(parse(html, { blockTextElements: NEVER_READ })).join('\n\n')
}

/** The parser drops what these hold. */
const NEVER_READ = { script: false, style: false, noscript: false }

const UNSEEN = new Set('HEAD TITLE SCRIPT STYLE NOSCRIPT TEMPLATE SVG IFRAME OBJECT'.split(' '))

/** What stands on lines of its own, and how it is written. Those without a sign of their own are what they hold. */
const BLOCKS: Record<string, (element: HTMLElement) => string[]> = {
  ...Object.fromEntries([1, 2, 3, 4, 5, 6].map((level) => [`H${level}`, heading(level)])),
  ...Object.fromEntries(
    'HTML BODY MAIN ARTICLE SECTION HEADER FOOTER NAV ASIDE ADDRESS DIV P FORM FIELDSET FIGURE FIGCAPTION DETAILS SUMMARY DL DT DD'
      .split(' ')
      .map((tag) => [tag, blocksIn]),
  ),
  UL: list,
  OL: list,
  TABLE: table,
  HR: () => ['---'],
  BLOCKQUOTE: (element) => [`> ${linesOf(blocksIn(element)).join('\n> ')}`],
  PRE: (element) => [`\`\`\`\n${element.text.replace(/^\n|\n$/g, '')}\n\`\`\``],
}

/** Each block may have several lines. Text that stands between two of them is a block too. */
function blocksIn(parent: HTMLElement): string[] {
  const blocks: string[] = []
  let text = ''
  const endText = () => {
    blocks.push(...lines(text))
    text = ''
  }
  for (const node of parent.childNodes) {
    const write = BLOCKS[tagOf(node)]
    if (write || holdsBlock(node)) {
      endText()
      blocks.push(...(write ?? blocksIn)(node as HTMLElement))
    } else text += inline(node)
  }
  endText()
  return blocks
}

const tagOf = (node: Node): string => (node instanceof HTMLElement ? (node.tagName ?? '') : '')

/** A link or a span may well have a table in it. */
const holdsBlock = (node: Node): boolean =>
  !UNSEEN.has(tagOf(node)) && node.childNodes.some((child) => tagOf(child) in BLOCKS || holdsBlock(child))

const linesOf = (blocks: string[]): string[] => blocks.flatMap((block) => block.split('\n'))

const lines = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .filter((line) => line !== '')

const oneLine = (element: HTMLElement): string => lines(inlineIn(element)).join(' ')

function heading(level: number) {
  return (element: HTMLElement): string[] => {
    const text = oneLine(element)
    return text ? [`${'#'.repeat(level)} ${text}`] : []
  }
}

function list(element: HTMLElement): string[] {
  let number = Number(element.getAttribute('start')) || 1
  const items = element.childNodes.flatMap((node) => {
    // Some pages put an inner list beside the item that it belongs to.
    if (tagOf(node) !== 'LI')
      return tagOf(node) in BLOCKS ? indented(BLOCKS[tagOf(node)]?.(node as HTMLElement)) : []
    const [first = '', ...rest] = linesOf(blocksIn(node as HTMLElement))
    const marker = element.tagName === 'OL' ? `${number++}.` : '-'
    return [`${marker} ${first}`, ...indented(rest)]
  })
  return items.length > 0 ? [items.join('\n')] : []
}

const indented = (blocks: string[] = []): string[] => linesOf(blocks).map((line) => `   ${line}`)

function table(element: HTMLElement): string[] {
  const rows = rowsOf(element)
  // Letters and invoices are laid out with tables. Those have no cells to compare, only places on the page.
  if (element.querySelector('table') || rows.every((row) => row.length < 2))
    return [...captionsOf(element), ...rows.flat().flatMap(blocksIn)]
  const width = Math.max(...rows.map((row) => row.length))
  const [head = '', ...body] = rows.map((row) => {
    const cells = row.map((cell) => oneLine(cell).replaceAll('|', '¦'))
    return `| ${Array.from({ length: width }, (_, column) => cells[column] ?? '').join(' | ')} |`
  })
  return [...captionsOf(element), [head, `|${' --- |'.repeat(width)}`, ...body].join('\n')]
}

const captionsOf = (element: HTMLElement): string[] =>
  children(element, 'CAPTION').flatMap((caption) => blocksIn(caption))

/** Its own rows, without those of a table in one of its cells. */
function rowsOf(element: HTMLElement): HTMLElement[][] {
  const rows = children(element, 'THEAD', 'TBODY', 'TFOOT', 'TR').flatMap((part) =>
    tagOf(part) === 'TR' ? [part] : children(part, 'TR'),
  )
  return rows.map((row) => children(row, 'TH', 'TD'))
}

const children = (parent: HTMLElement, ...tags: string[]): HTMLElement[] =>
  parent.childNodes.filter((node): node is HTMLElement => tags.includes(tagOf(node)))

const MARKS: Record<string, string> = { B: '**', STRONG: '**', I: '*', EM: '*', CODE: '`', KBD: '`' }

function inline(node: Node): string {
  if (node.nodeType === NodeType.TEXT_NODE) return node.text.replace(/\s+/g, ' ')
  if (!(node instanceof HTMLElement) || UNSEEN.has(tagOf(node))) return ''
  const tag = tagOf(node)
  if (tag === 'BR') return '\n'
  if (tag === 'IMG') return node.getAttribute('alt') ?? ''
  const text = inlineIn(node)
  const mark = MARKS[tag]
  // Marks hold on one line, and only close to the words.
  if (mark) return text.replace(/\S(?:.*\S)?/g, (words) => mark + words + mark)
  const target = tag === 'A' ? node.getAttribute('href') : undefined
  if (target && /^(?:https?|mailto):/i.test(target) && text.trim())
    return `[${text.trim()}](${target.replace(/[()\s]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)})`
  return tag in BLOCKS || tag === 'LI' || tag === 'TR' ? `\n${text}\n` : text
}

const inlineIn = (element: HTMLElement): string => element.childNodes.map(inline).join('')
