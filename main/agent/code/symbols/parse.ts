import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import treeSitter, {
  type Node,
  type Parser,
  type Query,
  type QueryCapture,
  type QueryMatch,
} from '@vscode/tree-sitter-wasm'
import { type CaptureName, GRAMMARS, type Grammar, type GrammarName } from './grammars.ts'
import type { Declaration, SymbolKind } from './types.ts'

/** A text that takes longer was made to. */
const LIMIT_MS = 2000

interface Reader {
  parser: Parser
  query: Query
  endless: RegExp | undefined
}

const readers = new Map<GrammarName, Promise<Reader>>()
let started: Promise<void> | null = null

/** What a text declares, by the language's real grammar. Fails when it takes too long. */
export async function parseDeclarations(grammar: GrammarName, text: string): Promise<Declaration[]> {
  let reader = readers.get(grammar)
  if (!reader) {
    reader = openReader(grammar)
    readers.set(grammar, reader)
  }
  return read(await reader, text)
}

async function openReader(name: GrammarName): Promise<Reader> {
  started ??= startParser()
  await started
  const { file, query, endless }: Grammar = GRAMMARS[name]
  const language = await treeSitter.Language.load(await readFile(placeOf(file)))
  const parser = new treeSitter.Parser()
  parser.setLanguage(language)
  return { parser, query: new treeSitter.Query(language, query), endless }
}

/** The package would look for its parser beside itself, where it no longer is once it is built. */
async function startParser(): Promise<void> {
  const options = { wasmBinary: await readFile(placeOf('tree-sitter.wasm')) }
  await treeSitter.Parser.init(options as unknown as Parameters<typeof Parser.init>[0])
}

/** Built, the grammars lie beside this script. */
const placeOf = (file: string): string =>
  import.meta.env.PROD
    ? fileURLToPath(new URL(file, import.meta.url))
    : createRequire(import.meta.url).resolve(`@vscode/tree-sitter-wasm/wasm/${file}`)

function read({ parser, query, endless }: Reader, text: string): Declaration[] {
  if (endless?.test(text)) throw new Error('the text would take too long to parse')
  const deadline = Date.now() + LIMIT_MS
  let isLate = false
  const progressCallback = () => {
    isLate = Date.now() > deadline
    return isLate
  }
  const tree = parser.parse(text, null, { progressCallback })
  if (!tree) {
    parser.reset()
    throw new Error('the text takes too long to parse')
  }
  try {
    const matches = query.matches(tree.rootNode, { progressCallback })
    if (isLate) throw new Error('the text takes too long to search')
    return onceEach(matches.map((match) => declarationOf(match, text)))
  } finally {
    tree.delete()
  }
}

interface Found extends Declaration {
  /** Which row of the query found it. */
  row: number
  nameAt: number
}

function declarationOf({ captures, patternIndex }: QueryMatch, text: string): Found {
  const nodes: Partial<Record<CaptureName, Node>> = {}
  let kind: SymbolKind = 'function'
  for (const { name, node } of captures as readonly (QueryCapture & { name: CaptureName })[]) {
    nodes[name] = node
    if (!isPart(name)) kind = name
  }
  const [whole, named, from, owner] = [nodes[kind], nodes.name ?? nodes.member, nodes.from, nodes.owner]
  if (!whole || !named) throw new Error('a query names nothing')

  const textOf = (node: Node) => text.slice(node.startIndex, node.endIndex)
  const nameLine = named.startPosition.row + 1
  const { row, column } = whole.endPosition
  const found = {
    kind,
    name: kind === 'impl' ? plainType(textOf(named)) : textOf(named),
    line: from ? from.startPosition.row + 1 : nameLine,
    nameLine,
    // What ends with a line break ends at the beginning of the next line.
    endLine: column === 0 ? row : row + 1,
    row: patternIndex,
    nameAt: named.startIndex,
  }
  if (owner) return { ...found, container: plainType(textOf(owner)) }
  if (!nodes.member) return found
  const [, scope = '', name = ''] = /^(.*)::(.*)$/s.exec(found.name) ?? []
  return { ...found, name, container: plainType(scope) }
}

const isPart = (name: CaptureName): name is Exclude<CaptureName, SymbolKind> =>
  name === 'name' || name === 'from' || name === 'owner' || name === 'member'

/** `&'a mut shapes::Circle<T>` is about the type Circle. */
const plainType = (type: string): string => /(\w+)\s*(?:[<[].*)?$/s.exec(type)?.[1] ?? type

/** Several rows may fit one declaration, the closest standing first. */
function onceEach(found: readonly Found[]): Declaration[] {
  const byName = new Map<number, Found>()
  for (const declaration of found) {
    const other = byName.get(declaration.nameAt)
    if (!other || declaration.row < other.row) byName.set(declaration.nameAt, declaration)
  }
  return [...byName.values()]
}
