import { join, normalize, relative } from 'node:path'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { isFolder } from '../../../../services/files/isFolder.ts'
import { escapePattern } from '../../../../services/files/patterns/expressions.ts'
import { fileFilter } from '../../../../services/files/patterns/globs.ts'
import { SEARCH_IGNORED_DIRS } from '../../../../services/files/patterns/ignore.ts'
import { type Hit, matchFiles, SEARCH_MS } from '../../../../services/files/search/matchFiles.ts'
import { collectFiles } from '../../../../services/files/search/walk.ts'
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
import { hideValues } from './hiddenValues.ts'
import { INCOMPLETE_NOTE } from './search.ts'

const MAX_FILES = 20_000
const MAX_DEPTH = 24
const MAX_PER_FILE = 5
const GREP_MAX_RESULTS = 200
const GREP_LINE_CAP = 240
const SHOWN_CHARS = 280

interface Query {
  root: string
  pattern: string
  glob: string
  ignoresCase: boolean
  literal: boolean
}

interface Found {
  engine: 'ripgrep' | 'js-walker'
  hits: Hit[]
  isComplete: boolean
}

export async function searchGrep(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const query: Query = {
    root: resolveInWorkspace(asString(args.path).trim() || ctx.workspace, ctx),
    pattern: asString(args.pattern),
    glob: asString(args.glob).trim(),
    ignoresCase: args.case_sensitive !== true,
    literal: args.literal === true,
  }
  const { root, pattern } = query
  if (pattern === '') return fail('Missing required parameter: pattern')
  if (!(await isFolder(root))) return fail(`search path is not a directory: ${root}`)
  if (!(await approveReadPath(root, ctx, 'search_grep'))) return denied(ctx)

  let expression: RegExp
  try {
    const source = query.literal ? escapePattern(pattern) : pattern
    expression = new RegExp(source, query.ignoresCase ? 'i' : '')
  } catch (error) {
    return fail(`Invalid regex: ${messageOf(error)} — pass literal:true to search fixed text.`)
  }
  const byRipgrep = (await rgAvailable()) ? await ripgrep(query, ctx.signal) : null
  return finishGrep(root, byRipgrep ?? (await walkAndMatch(query, expression, ctx.signal)), ctx)
}

/** Null when ripgrep can't do it, such as a pattern with a look-ahead. */
async function ripgrep(query: Query, signal: AbortSignal): Promise<Found | null> {
  const { root, pattern, glob } = query
  const args = [
    ...['--no-config', '--no-heading', '--color', 'never', '--null', '-n'],
    ...['-m', String(MAX_PER_FILE), '--max-filesize', '2M'],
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
  if (!stopped && run.code > 1) return null
  const hits = run.stdout.split('\n').flatMap((row) => hitIn(row, root))
  return { engine: 'ripgrep', hits, isComplete: !stopped }
}

/** A row is the path, a zero character, the line's number, a colon and the line. The last one may be cut. */
function hitIn(row: string, root: string): Hit[] {
  const [, path, line, text] = /^([^\0]+)\0(\d+):(.*?)\r?$/s.exec(row) ?? []
  return path === undefined || text === undefined
    ? []
    : [{ file: relative(root, path), line: Number(line), text }]
}

async function walkAndMatch({ root, glob }: Query, expression: RegExp, signal: AbortSignal): Promise<Found> {
  const all = await collectFiles(root, { maxFiles: MAX_FILES, maxDepth: MAX_DEPTH })
  const rules = {
    expression,
    maxHits: GREP_MAX_RESULTS,
    maxPerFile: MAX_PER_FILE,
    maxChars: GREP_LINE_CAP,
  }
  return { engine: 'js-walker', ...(await matchFiles(root, all.filter(fileFilter(glob)), rules, signal)) }
}

async function finishGrep(root: string, { engine, hits, isComplete }: Found, ctx: ToolContext) {
  const lines = [`${hits.length} match line(s) [engine: ${engine}]:`]
  if (hits.length === 0) lines[0] = `No matches (${engine}).`
  for (const { file, line, text } of await hideValues(root, hits.slice(0, GREP_MAX_RESULTS), ctx))
    lines.push(
      `${engine === 'ripgrep' ? join(root, file) : normalize(file)}:${line}:${text}`.slice(0, SHOWN_CHARS),
    )
  if (hits.length > GREP_MAX_RESULTS) lines.push(`… [capped at ${GREP_MAX_RESULTS} — narrow the pattern]`)
  if (!isComplete) lines.push(INCOMPLETE_NOTE)
  return ok(lines.join('\n'))
}
