/*
 * Draws a map of a folder as text: a line for each file that has symbols, with up to three of
 * their names, cut to a budget of characters. A file's score comes from its symbols, place and
 * language. Scores are summed by top folder, and these sums order the folders before the scores
 * order the files inside them.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { folderText } from '../../../services/files/folderFile.ts'
import { languageOf } from '../symbols/languages.ts'
import type { CodeSymbol, SymbolKind } from '../symbols/types.ts'
import type { CodeIndex, IndexedFile } from './codeIndex.ts'
import { byLocale, depthOf } from './queries.ts'

const ENTRY_POINT = /(?:^|\/)(?:index|main|app|server|mod|__init__|__main__)\.[A-Za-z]+$/
const TOP = 3

/**
 * These rank the names within a line and have no part in a file's score.
 */
const WEIGHTS: Readonly<Record<SymbolKind, number>> = {
  class: 3,
  interface: 3,
  struct: 3,
  trait: 3,
  impl: 3,
  enum: 3,
  function: 2,
  method: 2,
  module: 1,
  type: 1,
  const: 1,
  variable: 1,
}

/** The files that matter most with their main names, a line each, as many as fit. */
export function repoMap(index: CodeIndex, budget: number): string {
  const hasPackages = dependsOnPackages(index.root)
  const rows = [...index.files.values()]
    .filter(({ symbols }) => symbols.length > 0)
    .map((file) => ({
      folder: file.path.includes('/') ? file.path.slice(0, file.path.indexOf('/')) : '.',
      score: scoreOf(file, hasPackages),
      text: `${file.path}: ${topSymbols(file.symbols)}`,
    }))
  // Files directly in the root share the folder ".".
  const totals = new Map<string, number>()
  for (const { folder, score } of rows) totals.set(folder, (totals.get(folder) ?? 0) + score)
  const total = (folder: string) => totals.get(folder) ?? 0
  rows.sort((a, b) => total(b.folder) - total(a.folder) || b.score - a.score || byLocale(a.text, b.text))
  return fitting(
    rows.map(({ text }) => text),
    budget,
  )
}

function scoreOf({ path, symbols }: IndexedFile, hasPackages: boolean): number {
  const family = languageOf(path)?.family
  const isScript = family === 'js' || family === 'embed'
  const weight = 1 + Number(ENTRY_POINT.test(path)) + Number(hasPackages && isScript)
  // A script `src/app/main.ts` with 10 symbols, in a project with dependencies, weighs 3 and lies
  // two folders deep: 10 × 3 − 0.5 × 2 = 29.
  return symbols.length * weight - 0.5 * (depthOf(path) - 1)
}

/**
 * The list belongs to the index and sorting works in place, hence the copy.
 */
const topSymbols = (symbols: readonly CodeSymbol[]): string =>
  [...symbols]
    .sort((a, b) => WEIGHTS[b.kind] - WEIGHTS[a.kind] || a.line - b.line)
    .slice(0, TOP)
    .map(({ name, line }) => `${name} (${line})`)
    .join(', ')

/** Packages that it only needs while it is built do not count. */
function dependsOnPackages(root: string): boolean {
  const dependencies = parseRecord(folderText(root, 'package.json'))?.dependencies
  return isRecord(dependencies) && Object.keys(dependencies).length > 0
}

/** All lines, or the first that fit, with a mark behind them. */
function fitting(lines: readonly string[], budget: number): string {
  const all = lines.join('\n')
  if (all.length <= budget) return all
  const cut = all.slice(0, budget)
  // Cuts back to the last whole line. When even the first line is too long, it is cut one
  // character short, so the mark still fits the budget.
  const end = cut.lastIndexOf('\n')
  return `${end > 0 ? cut.slice(0, end) : cut.slice(0, budget - 1)}…`
}
