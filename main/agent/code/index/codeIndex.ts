import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readFolderFile } from '../../../services/files/folderFile.ts'
import { extractSymbols } from '../symbols/extract.ts'
import { extractImports } from '../symbols/imports.ts'
import { languageOf } from '../symbols/languages.ts'
import type { CodeSymbol } from '../symbols/types.ts'
import { type WalkedFile, walk } from './walk.ts'

const MAX_PARSED = 512 * 1024
const MAX_WALKED = 1_000_000
const MAX_MS = 60_000

const SKIPPED = new Set('node_modules .git dist build out target __pycache__ .venv venv coverage'.split(' '))

export interface IndexedFile extends WalkedFile {
  symbols: CodeSymbol[]
  imports: string[]
  /** Every word of the file once. Who looks for one finds the files that hold it without reading any. */
  words: string
  /** The update that has read it. */
  update: number
}

export interface FileChange {
  path: string
  isGone: boolean
}

/** What the files of a folder declare and import, as they were at the last update. */
export class CodeIndex {
  readonly files = new Map<string, IndexedFile>()
  /** The last update did not see all of the folder. */
  isPartial = false
  /** Files and folders that could not be read, since the beginning. */
  errors = 0

  #updates = 0
  #updating: Promise<void> | null = null
  /** By path, with the update that missed it. */
  readonly #gone = new Map<string, number>()

  constructor(readonly root: string) {}

  /** Reads what has changed. Whoever asks meanwhile waits for the same. Never rejects. */
  update(): Promise<void> {
    this.#updating ??= this.#pass()
      .catch(() => {
        this.errors += 1
        this.isPartial = true
      })
      .finally(() => {
        this.#updating = null
      })
    return this.#updating
  }

  /** What has changed after that update, and the number of the last one, to ask with the next time. */
  changesSince(update: number): { update: number; changes: FileChange[] } {
    const changed = [...this.files.values()].filter((file) => file.update > update)
    const gone = [...this.#gone].filter(([, missed]) => missed > update)
    return {
      update: this.#updates,
      changes: [
        ...changed.map(({ path }) => ({ path, isGone: false })),
        ...gone.map(([path]) => ({ path, isGone: true })),
      ],
    }
  }

  async #pass(): Promise<void> {
    const deadline = Date.now() + MAX_MS
    this.#updates += 1
    const found = walk(this.root, {
      enters: (name) => !SKIPPED.has(name.toLowerCase()) && (!name.startsWith('.') || name === '.src'),
      takes: (name) => !name.includes('.min.') && languageOf(name) !== null,
      maxBytes: MAX_WALKED,
      deadline,
    })
    this.errors += found.errors
    if (!found.isPartial) this.#forgetAllBut(found.files)
    let isLate = false
    for (const file of found.files) {
      isLate = Date.now() > deadline
      if (isLate) break
      if (file.size <= MAX_PARSED && !this.#isKnown(file)) await this.#read(file)
    }
    this.isPartial = found.isPartial || isLate
  }

  #forgetAllBut(files: readonly WalkedFile[]): void {
    const there = new Set(files.map(({ path }) => path))
    for (const path of this.files.keys()) {
      if (there.has(path)) continue
      this.files.delete(path)
      this.#gone.set(path, this.#updates)
    }
  }

  #isKnown({ path, size, mtimeMs }: WalkedFile): boolean {
    const known = this.files.get(path)
    return known?.size === size && Math.abs(known.mtimeMs - mtimeMs) < 1
  }

  async #read(file: WalkedFile): Promise<void> {
    const read = readFolderFile(this.root, file.path, MAX_PARSED)
    if (!read) {
      // Gone since we saw it is no fault.
      if (existsSync(join(this.root, file.path))) this.errors += 1
      return
    }
    const text = read.bytes.toString('utf8')
    const symbols = await extractSymbols(file.path, text).catch(() => {
      this.errors += 1
      return []
    })
    const imports = extractImports(file.path, text)
    this.#gone.delete(file.path)
    this.files.set(file.path, {
      ...file,
      ...apart({ symbols, imports }),
      words: wordsOf(text),
      update: this.#updates,
    })
  }
}

/** A piece of a text keeps all of it in memory; a copy does not. */
const apart = <T>(record: T): T => JSON.parse(JSON.stringify(record)) as T

const wordsOf = (text: string): string => [...new Set(text.match(/[\w$]+/g))].join('\n')
