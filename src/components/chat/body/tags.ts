import { FOLD_TAGS, LETTER_TAGS, TAG_OR_COMMENT } from '../../../lib/drawnTags.ts'

/** A node of the Markdown tree, as far as it matters here. */
interface Node {
  type: string
  value?: string
  children?: Node[]
  /** Of a tag. */
  name?: string
  /** `hName` is the element that it is drawn as. */
  data?: object | undefined
}

type Parse = (markdown: string) => Node

/** What ends a paragraph, and is nothing itself. */
const GAP: Node = { type: 'gap' }
const SINGLE: Record<string, Node> = { br: { type: 'break' }, hr: { type: 'thematicBreak' }, p: GAP }

const words = (text: string) => new Set(text.split(' '))
/** Whatever stands in these is code, tags too. */
const CODE = /^\s*<(?:script|style|pre|textarea)\b/i

const IN_A_LINE = words(
  'text typed emphasis strong delete inlineCode break link linkReference image imageReference footnoteReference',
)
const HOLDS_A_LINE = words('paragraph heading tableCell emphasis strong delete link linkReference')

const HALF_TAG = /<(?:!(?:-(?:-(?:(?!-->)[\s\S])*)?)?|\/?[a-z]*)$/i

/** A text that is still being written, without the tag or comment that it ends in the middle of. */
export const withoutHalfTag = (text: string): string =>
  text.includes('```') ? text : text.replace(HALF_TAG, '')

/**
 * Puts nodes of the Markdown tree in the place of a few harmless tags, without their attributes. Comments go. Any other
 * tag is the text that it is: HTML of an answer is never parsed into the page.
 */
export function tags(this: { parse: Parse }) {
  return (tree: Node) => fill(tree, itemsOf(tree, this.parse.bind(this)))
}

/** What stands in a node, with opening and closing tags side by side. */
function itemsOf(parent: Node, parse: Parse): Node[] {
  return (parent.children ?? []).flatMap((child) => {
    if (child.type === 'html') return itemsIn(child.value ?? '', parse)
    if (!child.children) return child
    const items = itemsOf(child, parse)
    // What folds may begin in one paragraph and end in another.
    if (child.type === 'paragraph' && !items.every(isInALine)) return [GAP, ...items, GAP]
    return fill(child, items)
  })
}

function itemsIn(html: string, parse: Parse): Node[] {
  const found = CODE.test(html) ? [] : [...html.matchAll(TAG_OR_COMMENT)]
  if (found.length === 0) return asTyped(html)
  let end = 0
  const items = found.flatMap((match) => {
    const before = html.slice(end, match.index)
    const [value, slash, name = ''] = match
    end = match.index + value.length
    return [...markdownIn(before, parse), ...tagItem(value, name.toLowerCase(), slash === '/')]
  })
  return [...items, ...markdownIn(html.slice(end), parse)]
}

function tagItem(value: string, name: string, closes: boolean): Node[] {
  if (!name) return []
  return [SINGLE[name] ?? { type: closes ? 'close' : 'open', name, value }]
}

/** Text between tags. People write lists and stars there, too. */
function markdownIn(text: string, parse: Parse): Node[] {
  const [, indent = ''] = /(?:^|\n)([ \t]*)\S/.exec(text) ?? []
  const root = parse(text.replaceAll(`\n${indent}`, '\n').trim())
  const [first, ...others] = fill(root, itemsOf(root, parse)).children ?? []
  if (!first) return text ? [textNode(' ')] : []
  if (first.type !== 'paragraph' || others.length > 0) return [first, ...others]
  const space = (isThere: boolean) => (isThere ? [textNode(' ')] : [])
  return [...space(/^\s/.test(text)), ...(first.children ?? []), ...space(/\s$/.test(text))]
}

const textNode = (value: string): Node => ({ type: 'text', value })

const asTyped = (text: string): Node[] =>
  text.split('\n').flatMap((line, at) => [...(at > 0 ? [{ type: 'break' }] : []), typed(line)])

/** The style sheet keeps its brackets in place beside Arabic words. */
const typed = (value: string): Node => ({
  type: 'typed',
  data: { hName: 'span', hProperties: { className: 'as-typed' } },
  children: [textNode(value)],
})

const isInALine = ({ type, name }: Node): boolean => (name ? LETTER_TAGS.has(name) : IN_A_LINE.has(type))

function fill(parent: Node, items: readonly Node[]): Node {
  const children = nested(items)
  const { type, name = '' } = parent
  const isLine = HOLDS_A_LINE.has(type) || LETTER_TAGS.has(name) || name === 'summary'
  parent.children = isLine ? inOneLine(children) : inParagraphs(children)
  return parent
}

/** Puts what stands between two tags into one node. */
function nested(items: readonly Node[]): Node[] {
  const root: Node = { type: 'root', children: [] }
  const open = [root]
  const add = (...nodes: Node[]) => open.at(-1)?.children?.push(...nodes)
  const close = (isClosed: boolean) => {
    const { name = '', value = '', children = [] } = open.pop() ?? root
    if (isClosed || FOLD_TAGS.has(name)) add(fill({ type: 'tag', name, data: { hName: name } }, children))
    else add(typed(value), ...children)
  }
  for (const item of items) {
    if (item.type === 'open') open.push({ ...item, children: [] })
    else if (item.type !== 'close') add(item)
    else {
      const at = open.findLastIndex(({ name }) => name === item.name)
      if (at < 0) add(typed(item.value ?? ''))
      else {
        while (open.length > at + 1) close(false)
        close(true)
      }
    }
  }
  while (open.length > 1) close(false)
  return root.children ?? []
}

const inOneLine = (nodes: readonly Node[]): Node[] =>
  nodes.flatMap((node) =>
    node.type === 'paragraph' ? (node.children ?? []) : node === GAP ? textNode(' ') : node,
  )

function inParagraphs(nodes: readonly Node[]): Node[] {
  const blocks: Node[] = []
  let line: Node[] = []
  for (const node of [...nodes, GAP]) {
    if (isInALine(node)) {
      line.push(node)
      continue
    }
    if (line.some(({ type, value }) => type !== 'break' && value?.trim() !== ''))
      blocks.push({ type: 'paragraph', children: line })
    line = []
    if (node !== GAP) blocks.push(node)
  }
  return blocks
}
