export type SymbolKind =
  | 'class'
  | 'interface'
  | 'struct'
  | 'trait'
  | 'impl'
  | 'enum'
  | 'function'
  | 'method'
  | 'module'
  | 'type'
  | 'const'
  | 'variable'

/** One declaration of a file. Lines count from 1. */
export interface CodeSymbol {
  name: string
  kind: SymbolKind
  /** Of its name; in Python of its first decorator. */
  line: number
  /** The last line of its body. */
  endLine: number
  /** The line that names it. */
  signature: string
  container: string | null
}

/** A declaration as a grammar or a pattern finds it, before it is known what it stands in. */
export interface Declaration {
  name: string
  kind: SymbolKind
  line: number
  endLine: number
  /** When it is another than `line`. */
  nameLine?: number
  /** Where the declaration itself says what it belongs to, as Go's methods do. */
  container?: string | null
}

/** What other declarations can belong to. */
export const CONTAINER_KINDS: ReadonlySet<SymbolKind> = new Set([
  'class',
  'interface',
  'struct',
  'trait',
  'impl',
  'module',
])
