/*
 * Searches in two steps: it chooses at most 200 files worth reading, then looks for all the words
 * in them at once and ranks the lines. With ripgrep the files are chosen by the words they hold;
 * when it is absent or fails, the folder is walked and only the paths can decide. What was left
 * out is collected as notes and put after the hits, so that "No matches." can be told from a
 * search that did not read everything.
 */
import { relative, sep } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'
import { isFolder } from '../../../services/files/isFolder.ts'
import { escapePattern } from '../../../services/files/patterns/expressions.ts'
import { SEARCH_IGNORED_DIRS } from '../../../services/files/patterns/ignore.ts'
import { type Hit, matchFiles, SEARCH_MS } from '../../../services/files/search/matchFiles.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { rgAvailable } from '../../../services/shell/versionOf.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveReadPath } from '../../toolkit/secrets.ts'
import { coverageNotes, filesBelow } from '../files/search/filesBelow.ts'
import { hideValues } from '../files/search/hiddenValues.ts'
import { rankLines, wordsHeldIn } from './codeRanking.ts'

const CODE_SEARCH_MAX_FILES = 200
const CODE_SEARCH_MAX_HITS = 2000
const CODE_SEARCH_TOP_HITS = 20
const CODE_SEARCH_LINE_SLICE = 200
const MAX_HITS_A_FILE = 200
const MAX_WORDS = 8

const IGNORED_DIRS = [
  ...SEARCH_IGNORED_DIRS,
  ...'vendor coverage .svelte-kit .nuxt .turbo .output'.split(' '),
]
/** Nobody looks for code in these. */
const SKIPPED_ENDINGS =
  `png jpg jpeg gif webp ico bmp svgz pdf zip gz tgz bz2 xz 7z rar woff woff2 ttf otf eot mp3 mp4 avi mov webm wav
  ogg wasm exe dll so dylib bin dat db sqlite sqlite3 class jar pyc pyo o a obj node lock`.split(/\s+/)

/** Finds where something is done, by a few words: the lines that hold most of them, definitions first. */
export async function codeSearch(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // Lower case is what rankLines expects. Repeats go before the cut to eight, so they neither use
  // up room nor count twice: "Parse parse log" becomes parse and log.
  const words = [...new Set(asString(args.query).toLowerCase().split(/\s+/).filter(Boolean))].slice(
    0,
    MAX_WORDS,
  )
  if (words.length === 0) return fail('Missing required parameter: query')
  const root = resolveInWorkspace(args.path, ctx) || ctx.workspace
  if (!(await isFolder(root))) return fail(`search path is not a directory: ${root}`)
  if (!(await approveReadPath(root, ctx, 'code_search'))) return denied(ctx)

  const { files, notes } = await filesWorthReading(root, words, ctx)
  // One word is enough for a hit: "create checkpoint" looks for either of the two. How many words
  // a line holds is counted later, in rankLines.
  const rules = {
    expression: new RegExp(words.map(escapePattern).join('|'), 'i'),
    maxHits: CODE_SEARCH_MAX_HITS,
    maxPerFile: MAX_HITS_A_FILE,
    maxChars: CODE_SEARCH_LINE_SLICE,
  }
  const { hits, large, isComplete } = await matchFiles(root, files, rules, ctx.signal)
  // The cut comes after the ranking, so a definition found late can still take the first place.
  const top = rankLines(hits, words).slice(0, CODE_SEARCH_TOP_HITS)
  const lines = (await hideValues(root, top, ctx)).map(lineOf)
  if (lines.length === 0) lines.push('No matches.')
  lines.push(...notes, ...coverageNotes({ isComplete, large, links: [] }))
  return ok(lines.join('\n'))
}

const lineOf = ({ file, line, text }: Hit): string =>
  `${file}:${line}: ${text.slice(0, CODE_SEARCH_LINE_SLICE)}`

interface Choice {
  files: string[]
  /** Say which others were left out. */
  notes: string[]
}

async function filesWorthReading(root: string, words: readonly string[], ctx: ToolContext): Promise<Choice> {
  // Null means that ripgrep is absent or has failed. An empty map is a real answer, that no file
  // holds a word, and does not start the walk.
  const holders = (await rgAvailable()) ? await filesWithWords(root, words, ctx.signal) : null
  if (holders) {
    const all = [...holders.keys()]
    // A word in the path is worth half of one in the text. A file that holds one word and has it
    // in its path gets 1.5, which is less than the 2 of a file that holds two.
    const files = best(all, (file) => (holders.get(file) ?? 0) + wordsHeldIn(file, words) / 2)
    const more = all.length - files.length
    return {
      files,
      notes: more > 0 ? [`… [${more} more files hold a word and were not read — add words]`] : [],
    }
  }
  const walk = await filesBelow(root, isCode, ctx)
  // Nothing has been read yet, so a file whose path holds none of the words may be left out even
  // if its text has them.
  const files = best(walk.files, (file) => wordsHeldIn(file, words))
  const more = walk.files.length - files.length
  const note = `… [${more} more files were not read — install ripgrep (rg) to search them all, or pass a path]`
  return { files, notes: [...(more > 0 ? [note] : []), ...coverageNotes(walk)] }
}

/** Of equal files the earlier ones are kept. */
const best = (files: readonly string[], worth: (file: string) => number): string[] =>
  files
    .map((file) => ({ file, worth: worth(file) }))
    .sort((a, b) => b.worth - a.worth)
    .slice(0, CODE_SEARCH_MAX_FILES)
    .map(({ file }) => file)

function isCode(path: string): boolean {
  const names = path.split('/')
  // The ending of src/a.test.TS is ts. A name without a dot gives an empty ending, which is not in
  // the list, so a Makefile is read. Only folders are compared with IGNORED_DIRS: a file that is
  // itself called vendor stays.
  const ending = /\.([^.]+)$/.exec(names.at(-1) ?? '')?.[1]?.toLowerCase() ?? ''
  return !SKIPPED_ENDINGS.includes(ending) && !names.slice(0, -1).some((name) => IGNORED_DIRS.includes(name))
}

const SEARCHES_AT_ONCE = 2

/** For each file the number of words that it holds; null when ripgrep fails. */
async function filesWithWords(
  root: string,
  words: readonly string[],
  signal: AbortSignal,
): Promise<Map<string, number> | null> {
  const lists = await mapLimited(words, SEARCHES_AT_ONCE, (word) => filesWithWord(root, word, signal))
  const counts = new Map<string, number>()
  for (const files of lists) {
    // One failed word gives up the whole count, since files would otherwise be ranked by only some
    // of the words.
    if (!files) return null
    for (const file of files) counts.set(file, (counts.get(file) ?? 0) + 1)
  }
  return counts
}

async function filesWithWord(root: string, word: string, signal: AbortSignal): Promise<string[] | null> {
  // --no-config keeps the user's own ripgrep settings out, -l prints paths instead of lines, and
  // --null ends each path with a zero byte, so that odd characters in a name can't split it. The
  // word is taken literally and follows -e, so one that begins with a dash is not read as an
  // option.
  const args = [
    ...[
      '--no-config',
      '--no-messages',
      '--color',
      'never',
      '--null',
      '-l',
      '--ignore-case',
      '--fixed-strings',
    ],
    ...IGNORED_DIRS.flatMap((name) => ['--glob', `!${name}/`]),
    ...['--iglob', `!*.{${SKIPPED_ENDINGS.join(',')}}`],
    ...['-e', word, root],
  ]
  // ripgrep ends with 1 when nothing matches, which is an empty result and no failure; errors give
  // 2.
  const run = await runProgram('rg', args, { cwd: root, timeoutMs: SEARCH_MS, signal })
  // Folders that can't be read make an error of a search that has found all the rest.
  if (run.ended !== 'exit' || (run.code > 1 && run.stdout === '')) return null
  // The last path ends with a zero byte too, so the split leaves an empty piece that has to go.
  // Empty output becomes an empty list in the same way.
  return run.stdout
    .split('\0')
    .slice(0, -1)
    .map((path) => relative(root, path).split(sep).join('/'))
}
