/*
 * Answers questions about names from a CodeIndex: where one is declared, where it is used, and
 * which files a change of it may reach. Declarations come from the symbols in memory, while uses
 * are found by reading again the files whose words may hold the name, so a file edited since the
 * last update shows its present text. The impact joins both: it takes the best declaration and
 * counts the uses by file. Matching goes by text and not by scope, so unrelated things that share
 * a name are counted together. Nothing here updates the index; callers decide how fresh it must
 * be.
 */
import { basename, extname } from 'node:path'
import { readFolderFile } from '../../../services/files/folderFile.ts'
import { specifierTargets } from '../symbols/imports.ts'
import type { CodeSymbol } from '../symbols/types.ts'
import type { CodeIndex, IndexedFile } from './codeIndex.ts'

const MAX_READ = 1_000_000
const MAX_CANDIDATES = 3000
const MAX_NAME = 200
const SHOWN = 120

export const byLocale = new Intl.Collator().compare
export const depthOf = (path: string): number => path.split('/').length

export interface Definition {
  symbol: CodeSymbol
  path: string
}

export interface Reference {
  path: string
  line: number
  text: string
}

/** Names that are this one, then those that begin with it, then those that hold it; letter case does not count. */
export function findDefinitions({ files }: CodeIndex, name: string, limit: number): Definition[] {
  const wanted = name.trim().toLowerCase()
  if (wanted === '') return []
  const found: (Definition & { score: number })[] = []
  for (const { path, symbols } of files.values()) {
    for (const symbol of symbols) {
      const score = likeness(symbol.name.toLowerCase(), wanted)
      if (score > 0) found.push({ symbol, path, score })
    }
  }
  // Among equally good matches the file nearer the root wins, then the earlier line.
  return found
    .sort(
      (a, b) =>
        b.score - a.score ||
        depthOf(a.path) - depthOf(b.path) ||
        a.symbol.line - b.symbol.line ||
        byLocale(a.symbol.name, b.symbol.name),
    )
    .slice(0, limit)
    .map(({ symbol, path }) => ({ symbol, path }))
}

/**
 * For "load", "load" gets 3, "loadall" 2, "reload" 1 and "lead" 0. Both sides must be in lower
 * case already.
 */
const likeness = (name: string, wanted: string): number =>
  name === wanted ? 3 : name.startsWith(wanted) ? 2 : name.includes(wanted) ? 1 : 0

/** Lines that hold a name, and neither declare it nor are comments: whole words first. */
export function findReferences(index: CodeIndex, name: string, limit: number): Reference[] {
  const wanted = name.trim()
  if (wanted === '' || wanted.length > MAX_NAME) return []
  // Without this the `$` of a name like `$state` would be an anchor. Only syntax characters get a
  // backslash, since the `u` flag rejects needless ones.
  const literal = wanted.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  // Letters of every script count, which `\b` would not do. `load` is whole in `load(x)`, but not
  // in `reload` or `load_all`.
  const whole = new RegExp(`(?<![\\p{L}\\p{N}_])${literal}(?![\\p{L}\\p{N}_])`, 'u')
  const declared = new RegExp(`${DECLARATION}${literal}(?![\\p{L}\\p{N}_])`, 'u')

  const found: (Reference & { isWhole: boolean })[] = []
  for (const file of index.files.values()) {
    // Checked between files, so one file may carry the list past the cap, and the ranking knows
    // only the files met until then.
    if (found.length >= MAX_CANDIDATES) break
    if (!mayHold(file, wanted)) continue
    const lines = readFolderFile(index.root, file.path, MAX_READ)?.bytes.toString('utf8').split('\n') ?? []
    const definitions = new Set(
      file.symbols.filter((symbol) => symbol.name === wanted).map(({ line }) => line),
    )
    for (const [at, line] of lines.entries()) {
      // Symbols count lines from one, `entries` from zero.
      if (!line.includes(wanted) || definitions.has(at + 1)) continue
      const text = line.trim()
      if (/^(?:\/[/*]|[#*])/.test(text) || declared.test(text)) continue
      // Wholeness is tested before the cut, so a name beyond the shown part still ranks rightly.
      found.push({ path: file.path, line: at + 1, text: text.slice(0, SHOWN), isWhole: whole.test(text) })
    }
  }
  return found
    .sort(
      (a, b) =>
        Number(b.isWhole) - Number(a.isWhole) ||
        depthOf(a.path) - depthOf(b.path) ||
        byLocale(a.path, b.path) ||
        a.line - b.line,
    )
    .slice(0, limit)
    .map(({ isWhole: _, ...reference }) => reference)
}

const words = (list: string) => `(?:(?:${list.replaceAll(' ', '|')})\\s+)*`
/**
 * Modifiers may come in any order and number: in `export async function load` they take the first
 * two words. `def self.load` matches as well. `const load =` does not, and is left to the symbols
 * of the index.
 */
const OF_FUNCTION = `${words('export default async pub unsafe local abstract final open static public private protected readonly')}(?:def|function|fn|func)\\s*\\(?\\s*(?:self\\.)?`
const OF_TYPE = `${words('export abstract final open sealed data pub static public private protected readonly')}(?:class|struct|interface|trait|impl|enum|module|namespace|type)\\s+`
const DECLARATION = `^(?:${OF_FUNCTION}|${OF_TYPE})`

/** A name with other characters than a word's may stand anywhere. */
const mayHold = ({ words }: IndexedFile, name: string): boolean =>
  !/^[\w$]+$/.test(name) || words.includes(name)

export interface Impact {
  definition: Definition | null
  files: { path: string; references: number; isImporter: boolean }[]
  /** One line with all figures. */
  summary: string
}

const MAX_REFERENCES = 300

/** Which files a change of this name may reach. Where none has it, the nearest name is taken. */
export function impactOf(index: CodeIndex, name: string): Impact {
  // The declaration may be a near match in another spelling; uses are sought under the given
  // spelling alone.
  const definition = findDefinitions(index, name, 1)[0] ?? null
  const references = findReferences(index, name, MAX_REFERENCES)
  // The defining file starts at zero, so that it is listed even when nothing in it uses the name.
  const counts = new Map<string, number>(definition ? [[definition.path, 0]] : [])
  for (const { path } of references) counts.set(path, (counts.get(path) ?? 0) + 1)

  const home = definition?.path ?? ''
  // `src/util/parse.ts` gives `parse`. Without a definition the base stays empty and no file
  // counts as an importer.
  const base = basename(home, extname(home))
  const imports = (path: string) =>
    base !== '' &&
    (index.files.get(path)?.imports ?? []).some((specifier) => specifierTargets(specifier, base))
  const files = [...counts]
    .map(([path, count]) => ({ path, references: count, isImporter: path !== home && imports(path) }))
    .sort(
      (a, b) =>
        Number(b.path === home) - Number(a.path === home) ||
        b.references - a.references ||
        byLocale(a.path, b.path),
    )

  const importers = files.filter(({ isImporter }) => isImporter).length
  // The defining file counts too: two files are small, three to eight medium, nine large.
  const radius = files.length <= 2 ? 'small' : files.length <= 8 ? 'medium' : 'large'
  const { symbol } = definition ?? {}
  const where = symbol ? `${home}:${symbol.line}` : '?'
  const summary =
    `blast_radius name=${name} kind=${symbol?.kind ?? 'unknown'} def=${where} ` +
    `files=${files.length} refs=${references.length} importers=${importers} radius=${radius}`
  return { definition, files, summary }
}
