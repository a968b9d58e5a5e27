import { CONTAINER_KINDS, type Declaration } from './types.ts'

/** How a language marks its blocks. */
export interface BlockMarks {
  marks: RegExp
  /** What ends each opening mark. */
  pairs: Readonly<Record<string, string>>
  /** Those that only group: a lambda among the parameters is not yet the function's body. */
  groups?: Readonly<Record<string, string>>
}

export const BRACES: BlockMarks = {
  marks: /[()[\]{};]/g,
  pairs: { '{': '}' },
  groups: { '(': ')', '[': ']' },
}

interface Open {
  closer: string
  /** Whose body it is. */
  declaration: Declaration | null
}

/** Follows the blocks of a file from line to line, and so finds where the body of each declaration ends. */
export class Blocks {
  readonly #open: Open[] = []
  /** The declaration whose body has not begun, and how deep it stands. */
  #head: { declaration: Declaration; depth: number } | null = null

  constructor(private readonly how: BlockMarks) {}

  /** Whether the next line stands in the open, or right in a class: no statement can be there. */
  get isOutside(): boolean {
    const around = this.#open.at(-1)
    return !around || CONTAINER_KINDS.has(around.declaration?.kind ?? 'const')
  }

  /** For the line that is read next. */
  begin(declaration: Declaration): void {
    this.#endHead(declaration.line - 1)
    this.#head = { declaration, depth: this.#open.length }
  }

  read(line: string, number: number): void {
    if (line.trim() === '' && this.#isHeadWhole()) this.#endHead(number - 1)
    for (const [mark] of line.matchAll(this.how.marks)) {
      const { pairs, groups = {} } = this.how
      if (mark in pairs) this.#enterBody(pairs[mark] ?? '')
      else if (mark in groups) this.#open.push({ closer: groups[mark] ?? '', declaration: null })
      else if (mark !== ';') this.#leave(mark, number)
      else if (this.#isHeadWhole()) this.#endHead(number)
    }
  }

  /** What is open at the end goes on to the last line. */
  finish(lastLine: number): void {
    this.#endHead(lastLine)
    for (const { declaration } of this.#open) if (declaration) declaration.endLine = lastLine
  }

  #enterBody(closer: string): void {
    const declaration = this.#isHeadWhole() && this.#head ? this.#head.declaration : null
    this.#open.push({ closer, declaration })
    if (declaration) this.#head = null
  }

  #leave(mark: string, line: number): void {
    const isGroup = Object.values(this.how.groups ?? {}).includes(mark)
    // A bracket too many ends no block around it. A block ends whatever was left open in it.
    if (isGroup && this.#open.at(-1)?.closer !== mark) return
    for (let last = this.#open.pop(); last; last = this.#open.pop()) {
      if (last.declaration) last.declaration.endLine = line
      if (last.closer === mark) break
    }
    if (!this.#head || this.#open.length >= this.#head.depth) return
    // What ended was either before it, as in "} class A {", or all that it stands in.
    if (this.#head.declaration.line === line) this.#head.depth = this.#open.length
    else this.#endHead(line - 1)
  }

  #isHeadWhole(): boolean {
    return this.#head !== null && this.#head.depth === this.#open.length
  }

  #endHead(line: number): void {
    if (this.#head) this.#head.declaration.endLine = Math.max(this.#head.declaration.line, line)
    this.#head = null
  }
}
