/*
 * Finds the "@" words of a prompt and says what each stands for: a file, a folder, a symbol,
 * several files at once, or nothing. resolveContextMentions first brings the listed files into one
 * spelling, then meaningOf looks each name up among them and turns to the symbol index only when
 * no file fits. The disk is never asked: a file that isn't in the list doesn't exist here.
 * renderMentionContext turns the outcome into lines for a model, with the failures among them.
 */
import { posix, resolve } from 'node:path'
import { clampOption, cleanLine, pathIn, pathKey, stripAnsi, withSlashes } from './text.ts'

export interface MentionResolution {
  mentions: Mention[]
  resolved: number
  /** Ambiguous ones count here. */
  unresolved: number
  /** There were more mentions than are looked at. */
  truncated: boolean
}

/** What a word such as `@src/login.py` means. */
export type Mention = {
  /** With its "@". */
  raw: string
  name: string
  /**
   * Printed for folders and for mentions that did not resolve; files and symbols are rendered
   * without it.
   */
  reason: string
} & (
  | { kind: 'file' | 'folder'; absPath: string; relPath: string }
  | { kind: 'symbol'; absPath: string; relPath: string; line?: number; endLine?: number; signature: string }
  | { kind: 'ambiguous'; candidates: string[] }
  | { kind: 'unresolved' }
)

export interface MentionOptions {
  workspace: string
  /** Absolute, or from the workspace. */
  files?: readonly string[]
  index?: SymbolIndex
  /**
   * The three limits are clamped where they are used: mentions to 1–128 (usually 32), files to
   * 1–5000 (usually 400), candidates to 1–20 (usually 5).
   */
  maxMentions?: number
  maxFiles?: number
  maxCandidates?: number
}

export interface SymbolIndex {
  findDefinitions(name: string, options: { limit: number }): readonly SymbolHit[]
}

export interface SymbolHit {
  name?: string
  relPath?: string
  path?: string
  line?: number
  endLine?: number
  signature?: string
  score?: number
}

/** A full stop at the end belongs to the sentence. */
const MENTION = /@([\p{L}\p{N}_](?:[\p{L}\p{N}_./\\-]{0,119}[\p{L}\p{N}_/\\-])?)/gu

/** What the mentions of a prompt stand for, among the files and symbols that are handed in. */
export function resolveContextMentions(prompt: string, options: MentionOptions): MentionResolution {
  // Without a workspace there is no root to resolve against: Node would read an empty one as the
  // current folder of the process.
  if (!options.workspace.trim()) return { mentions: [], resolved: 0, unresolved: 0, truncated: false }
  const limit = clampOption(options.maxMentions, 1, 128, 32)
  const names = [...prompt.matchAll(MENTION)].map(([, name = '']) => name)
  const files = listedFiles(options)
  const mentions = [...new Set(names.slice(0, limit))].map((name) => ({
    raw: `@${name}`,
    name,
    ...meaningOf(name, files, options),
  }))
  const resolved = mentions.filter(({ kind }) => kind !== 'ambiguous' && kind !== 'unresolved').length
  return { mentions, resolved, unresolved: mentions.length - resolved, truncated: names.length > limit }
}

/** The files of the workspace, by their paths in it. */
function listedFiles({ workspace, files = [], maxFiles }: MentionOptions): string[] {
  // The cap applies to the list as handed in, before sorting. The empty array drops blank paths
  // and those that pathIn refuses, and the set folds spellings that lead to the same file.
  const paths = files
    .slice(0, clampOption(maxFiles, 1, 5000, 400))
    .map((path) => stripAnsi(path).trim())
    .flatMap((path) => (path && pathIn(workspace, path)) || [])
  // A fixed order makes the candidates, and the file a folder takes its spelling from, independent
  // of the caller's order.
  return [...new Set(paths)].sort((one, other) => one.localeCompare(other))
}

/**
 * Omit on the union itself would keep only the fields that all kinds share; going through each
 * member keeps candidates, line and the rest.
 */
type Meaning = Mention extends infer Each
  ? Each extends Mention
    ? Omit<Each, 'raw' | 'name'>
    : never
  : never

function meaningOf(name: string, files: readonly string[], options: MentionOptions): Meaning {
  const { workspace, maxCandidates } = options
  const key = pathKey(name)
  // Asks the name, not the key, because pathKey has already cut the closing slash. Such a name is
  // only ever looked up as a folder.
  if (/[\\/]$/.test(name)) return folderNamed(key, files, workspace)

  const exact = files.filter((path) => pathKey(path) === key)
  // Bare file names count only when no whole path fits, so a login.py at the root wins over
  // api/login.py. Case is ignored in both, so two paths that differ only in case are ambiguous.
  const found = exact.length > 0 ? exact : files.filter((path) => pathKey(posix.basename(path)) === key)
  const [relPath] = found
  if (relPath === undefined) {
    const reason = 'no matching file, folder or symbol in the provided context'
    // The index comes last: a listed file wins over a symbol of the same name.
    return symbolNamed(name, key, options) ?? { kind: 'unresolved', reason }
  }
  if (found.length === 1) {
    const reason = exact.length > 0 ? 'path of a listed file' : 'name of a listed file'
    return { kind: 'file', absPath: resolve(workspace, relPath), relPath, reason }
  }
  // The reason still counts every match: of eight files, five are named by default.
  const candidates = found.slice(0, clampOption(maxCandidates, 1, 20, 5))
  return { kind: 'ambiguous', candidates, reason: `${found.length} files share this name` }
}

function folderNamed(key: string, files: readonly string[], workspace: string): Meaning {
  // The slash keeps "src" from taking in "src2/a.ts". The folder must be written from the
  // workspace's root, since only the start of a path is compared.
  const inside = files.filter((path) => pathKey(path).startsWith(`${key}/`))
  const [first] = inside
  if (first === undefined) return { kind: 'unresolved', reason: 'no indexed file under this folder' }
  // The folder's own spelling: elsewhere "Src" and "src" are two folders.
  const relPath = first.slice(0, key.length + 1)
  const reason = `${inside.length} file(s) under this folder`
  return { kind: 'folder', absPath: resolve(workspace, relPath), relPath, reason }
}

function symbolNamed(name: string, key: string, { workspace, index }: MentionOptions): Meaning | null {
  const hits = definitionsOf(name, index)
  // Among hits with exactly this name, ignoring case, the highest score wins; if none has it, the
  // index's first hit is taken.
  const [best = hits[0]] = hits
    .filter((hit) => stripAnsi(hit.name).trim().toLowerCase() === key)
    .sort((one, other) => (other.score ?? 0) - (one.score ?? 0))
  // A hit without a path resolves to the workspace itself, for which pathIn gives null, so it
  // counts as no symbol.
  const relPath = best && pathIn(workspace, best.relPath || best.path || '')
  if (!relPath) return null
  // Zero stands for an unknown line. The end is kept only beside a start that it doesn't precede:
  // 3 and 9 give both, 5 and 2 only the 5.
  const { line = 0, endLine = 0, signature } = best
  return {
    kind: 'symbol',
    absPath: resolve(workspace, relPath),
    relPath,
    ...(line > 0 && { line, ...(endLine >= line && { endLine }) }),
    signature: cleanLine(signature, 160),
    reason: 'definition in the symbol index',
  }
}

/**
 * Scores are compared only among the hits that this limit lets through.
 */
function definitionsOf(name: string, index: SymbolIndex | undefined): readonly SymbolHit[] {
  try {
    return index?.findDefinitions(name, { limit: 8 }) ?? []
  } catch {
    // An index that is broken knows no symbol.
    return []
  }
}

/** The resolution as a block of text for a model; empty when nothing was mentioned. */
export function renderMentionContext(
  { mentions, truncated }: MentionResolution,
  { maxChars }: { maxChars?: number } = {},
): string {
  if (mentions.length === 0) return ''
  const lines = ['[Context mentions]', ...mentions.map(mentionLine)]
  if (truncated) lines.push('! truncated: mention cap reached')
  const text = lines.join('\n')
  // The cut mark comes on top of the limit, so a shortened text is slightly longer than it.
  const limit = clampOption(maxChars, 200, 20_000, 6000)
  return text.length > limit ? `${text.slice(0, limit)}\n… [truncated]` : text
}

/**
 * Lines with "-" are resolved mentions, lines with "!" are not.
 */
function mentionLine(mention: Mention): string {
  switch (mention.kind) {
    case 'file':
      return `- file: ${mention.relPath} → ${withSlashes(mention.absPath)}`
    case 'folder':
      return `- folder: ${mention.relPath} → ${withSlashes(mention.absPath)} (${mention.reason})`
    case 'symbol': {
      const { name, relPath, line, endLine, signature } = mention
      const lines = line ? `:${line}${endLine ? `-${endLine}` : ''}` : ''
      return `- symbol: ${name} → ${relPath}${lines}${signature && ` — ${signature}`}`
    }
    case 'ambiguous':
      return `! ambiguous: ${mention.raw} — ${mention.reason}; candidates: ${mention.candidates.join(', ')}`
    case 'unresolved':
      return `! unresolved: ${mention.raw} — ${mention.reason}`
  }
}
