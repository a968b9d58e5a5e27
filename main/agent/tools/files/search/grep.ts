/*
 * Finds lines that match a pattern below a folder and reports them as text. The arguments are
 * checked and reading the folder is approved before any search starts. Ripgrep does the work when
 * it is installed; when it is not, or when it answers null, the files are walked and matched in
 * JavaScript. Both ways end in the same Found shape, so one last step can mask, cut and annotate
 * the hits of either engine.
 */
import { join, normalize, relative } from 'node:path'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { isFolder } from '../../../../services/files/isFolder.ts'
import { escapePattern } from '../../../../services/files/patterns/expressions.ts'
import { fileFilter } from '../../../../services/files/patterns/globs.ts'
import { SEARCH_IGNORED_DIRS } from '../../../../services/files/patterns/ignore.ts'
import {
  type Hit,
  type Matches,
  matchFiles,
  SEARCH_MS,
} from '../../../../services/files/search/matchFiles.ts'
import { runProgram } from '../../../../services/shell/runProgram.ts'
import { rgAvailable } from '../../../../services/shell/versionOf.ts'
import { asString } from '../../../toolkit/args.ts'
import {
  denied,
  fail,
  ok,
  type ToolArgs,
  type ToolContext,
  type ToolOutcome,
} from '../../../toolkit/context.ts'
import { resolveInWorkspace } from '../../../toolkit/paths.ts'
import { approveReadPath } from '../../../toolkit/secrets.ts'
import { coverageNotes, filesBelow } from './filesBelow.ts'
import { hideValues } from './hiddenValues.ts'

const MAX_PER_FILE = 5
/**
 * Handed to the walker as its limit, but not to ripgrep: there the list is cut only when it is
 * shown, so the count in the first line may be above 200.
 */
const GREP_MAX_RESULTS = 200
const GREP_LINE_CAP = 240
/** Bytes of a line that ripgrep prints: one of a minified file could take all the room. */
const MAX_COLUMNS = 1000
/**
 * Counts the path and the line number too, so a long path leaves less room for the text.
 */
const SHOWN_CHARS = 280

interface Query {
  root: string
  pattern: string
  glob: string
  ignoresCase: boolean
  literal: boolean
}

interface Found extends Matches {
  engine: 'ripgrep' | 'js-walker'
  links: string[]
}

export async function searchGrep(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const query: Query = {
    root: resolveInWorkspace(args.path, ctx) || ctx.workspace,
    pattern: asString(args.pattern),
    glob: asString(args.glob).trim(),
    ignoresCase: args.case_sensitive !== true,
    literal: args.literal === true,
  }
  const { root, pattern } = query
  if (pattern === '') return fail('Missing required parameter: pattern')
  if (!(await isFolder(root))) return fail(`search path is not a directory: ${root}`)
  if (!(await approveReadPath(root, ctx, 'search_grep'))) return denied(ctx)

  // Built even when ripgrep will do the search, so a pattern like `a(b` gets the same error with
  // both engines.
  let expression: RegExp
  try {
    const source = query.literal ? escapePattern(pattern) : pattern
    expression = new RegExp(source, query.ignoresCase ? 'i' : '')
  } catch (error) {
    return fail(`Invalid regex: ${messageOf(error)} — pass literal:true to search fixed text.`)
  }
  // Only null leads to the walker; an empty list of hits from ripgrep is a full answer.
  const byRipgrep = (await rgAvailable()) ? await ripgrep(query, ctx.signal) : null
  return finishGrep(root, byRipgrep ?? (await walkAndMatch(query, expression, ctx)), ctx)
}

/** Null when ripgrep can't do it, such as a pattern with a look-ahead. */
async function ripgrep(query: Query, signal: AbortSignal): Promise<Found | null> {
  const { root, pattern, glob } = query
  // `--null` ends the path with a zero character, so colons in a path can't confuse the parsing,
  // and `-e` keeps a pattern that begins with a dash from being read as an option.
  const args = [
    ...['--no-config', '--no-heading', '--color', 'never', '--null', '-n'],
    ...['-m', String(MAX_PER_FILE), '--max-columns', String(MAX_COLUMNS), '--max-columns-preview'],
    // A later glob wins over an earlier one.
    ...(glob === '' ? [] : ['--glob', glob]),
    ...[...SEARCH_IGNORED_DIRS].flatMap((name) => ['--glob', `!${name}/`]),
    ...(query.ignoresCase ? ['--ignore-case'] : []),
    ...(query.literal ? ['--fixed-strings'] : []),
    ...['-e', pattern, root],
  ]
  const limits = { cwd: root, timeoutMs: SEARCH_MS, maxOutput: 4 * 1024 * 1024, signal }
  const run = await runProgram('rg', args, limits)
  const stopped = run.ended === 'timeout' || run.ended === 'abort'
  // Ripgrep exits with 0 for matches, 1 for none and more for an error. A run that was stopped
  // skips this test, so the rows it had printed are kept and marked as incomplete.
  if (!stopped && run.code > 1) return null
  const hits = run.stdout.split('\n').flatMap((row) => hitIn(row, root))
  return { engine: 'ripgrep', hits, large: [], links: [], isComplete: !stopped && !run.truncated }
}

/** A row is the path, a zero character, the line's number, a colon and the line. The last one may be cut. */
function hitIn(row: string, root: string): Hit[] {
  const [, path, line, text] = /^([^\0]+)\0(\d+):(.*?)\r?$/s.exec(row) ?? []
  return path === undefined || text === undefined
    ? []
    : [{ file: relative(root, path), line: Number(line), text }]
}

async function walkAndMatch({ root, glob }: Query, expression: RegExp, ctx: ToolContext): Promise<Found> {
  const { files, links, isComplete } = await filesBelow(root, fileFilter(glob), ctx)
  const rules = {
    expression,
    maxHits: GREP_MAX_RESULTS,
    maxPerFile: MAX_PER_FILE,
    maxChars: GREP_LINE_CAP,
  }
  const found = await matchFiles(root, files, rules, ctx.signal)
  // Complete only if the walk and the matching both were.
  return { engine: 'js-walker', ...found, links, isComplete: isComplete && found.isComplete }
}

/** Ripgrep's habit, which keeps its answers short. */
const PASSED_OVER = '… [hidden, git-ignored and linked files were not searched — search_files reads them too]'

async function finishGrep(root: string, found: Found, ctx: ToolContext) {
  const { engine, hits } = found
  const lines = [`${hits.length} match line(s) [engine: ${engine}]:`]
  if (hits.length === 0) lines[0] = `No matches (${engine}).`
  if (hits.length === 0 && engine === 'ripgrep') lines.push(PASSED_OVER)
  // Cut to 200 before masking, so files whose hits aren't shown aren't read again.
  for (const { file, line, text } of await hideValues(root, hits.slice(0, GREP_MAX_RESULTS), ctx))
    lines.push(
      `${engine === 'ripgrep' ? join(root, file) : normalize(file)}:${line}:${text}`.slice(0, SHOWN_CHARS),
    )
  if (hits.length >= GREP_MAX_RESULTS) lines.push(`… [capped at ${GREP_MAX_RESULTS} — narrow the pattern]`)
  // Relies on a file's hits standing together: with 5 per file, hits 0 and 4 naming the same file
  // mean that its limit was reached. A file with exactly five matches gets the note too.
  if (hits.some(({ file }, index) => hits[index + MAX_PER_FILE - 1]?.file === file))
    lines.push(`… [of each file at most ${MAX_PER_FILE} lines are shown]`)
  return ok([...lines, ...coverageNotes(found)].join('\n'))
}
