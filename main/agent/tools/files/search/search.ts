/*
 * Answers two tools: one finds lines by their text, the other finds files by their names. Both
 * take the workspace when no path resolves, collect files through the same walk and end with notes
 * on what was left out. They differ in what approval means: without it the text search stops,
 * while the listing of names goes on. Failures come back as outcomes that tell the model how to
 * call again.
 */
import { stat } from 'node:fs/promises'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { searchExpression } from '../../../../services/files/patterns/expressions.ts'
import { fileFilter, globMatcher } from '../../../../services/files/patterns/globs.ts'
import { matchFiles } from '../../../../services/files/search/matchFiles.ts'
import { asString, jsonTypeOf } from '../../../toolkit/args.ts'
import {
  denied,
  fail,
  ok,
  type ToolArgs,
  type ToolContext,
  type ToolOutcome,
} from '../../../toolkit/context.ts'
import { coreFail, errLine, fsFault } from '../../../toolkit/failures.ts'
import { pathResolveNote, resolveInWorkspace } from '../../../toolkit/paths.ts'
import { approveReadPath } from '../../../toolkit/secrets.ts'
import { coverageNotes, filesBelow } from './filesBelow.ts'
import { hideValues } from './hiddenValues.ts'

const SEARCH_MAX_HITS = 200
const HIT_CHARS = 160

export async function searchFiles(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const { pattern } = args
  // A missing pattern is caught here as well, with its JSON type in the message; the empty string
  // has its own answer below.
  if (typeof pattern !== 'string')
    return fail(
      `search_files: "pattern" must be a JSON string (received ${jsonTypeOf(pattern)}). Fix: re-emit with "pattern" set to the regex/text to find as a quoted string.`,
    )
  if (pattern === '')
    return fail(
      'Missing required parameter: pattern. Re-emit the call with "pattern" set to the text or regex to find.',
    )
  const root = resolveInWorkspace(args.path, ctx) || ctx.workspace
  // Asked before the folder is touched, so a refusal reveals nothing about whether the path
  // exists.
  if (!(await approveReadPath(root, ctx, 'search_files'))) return denied(ctx)
  try {
    if (!(await stat(root)).isDirectory())
      return coreFail(
        'search_files',
        `search path is a file, not a directory: ${root}`,
        'pass a directory in "path", or use read_file for that file',
      )
  } catch (error) {
    const { what, fix } = fsFault(error, root, 'search')
    const note = pathResolveNote(args.path, root, ctx)
    return coreFail('search_files', what, `${fix}; omit "path" to search the whole workspace`, note)
  }
  // Also catches errors from building the glob filter, such as an `include` with far too many
  // alternatives.
  try {
    return ok(await matchingLines(root, pattern, asString(args.include), ctx))
  } catch (error) {
    return coreFail(
      'search_files',
      `search aborted: ${errLine(error)}`,
      `verify the search path "${root}" and retry with a narrower "include" glob`,
    )
  }
}

async function matchingLines(root: string, pattern: string, include: string, ctx: ToolContext) {
  const { files, ...walk } = await filesBelow(root, fileFilter(include), ctx)
  // There is no limit per file here, so a single file may supply all 200 hits.
  const rules = {
    expression: searchExpression(pattern),
    maxHits: SEARCH_MAX_HITS,
    maxChars: HIT_CHARS,
  }
  const { hits, large, isComplete } = await matchFiles(root, files, rules, ctx.signal)
  // Masking comes before the cut to 160 characters, because it replaces the whole text of a hit
  // with the masked line.
  const shown = await hideValues(root, hits, ctx)
  const lines = shown.map(({ file, line, text }) => `${file}:${line}: ${text.slice(0, HIT_CHARS)}`)
  if (hits.length === 0) lines.push('No matches.')
  // The cap is also the limit given to the matching, so exactly 200 matches bring this notice too,
  // even if nothing was left out.
  if (hits.length === SEARCH_MAX_HITS) lines.push(`… [capped at ${SEARCH_MAX_HITS} hits]`)
  // Either step may have ended early, and the notes must say so in both cases.
  lines.push(...coverageNotes({ ...walk, large, isComplete: walk.isComplete && isComplete }))
  return lines.join('\n')
}

const GLOB_MAX_RESULTS = 400

export async function globFiles(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const pattern = asString(args.pattern).trim()
  if (pattern === '') return fail('Missing required parameter: pattern')
  const root = resolveInWorkspace(args.path, ctx) || ctx.workspace
  // Names are no secrets: whatever the answer is, they are listed.
  await approveReadPath(root, ctx, 'glob_files')
  try {
    const { files, ...walk } = await filesBelow(root, globMatcher(pattern), ctx)
    const lines = files.length === 0 ? ['No matches.'] : [`${files.length} file(s):`]
    // Sorted before the cut, so the names shown are the first 400 in order and not the first ones
    // the walk met.
    lines.push(...files.sort().slice(0, GLOB_MAX_RESULTS))
    // With 450 files, 400 are listed and this says `50 more`.
    if (files.length > GLOB_MAX_RESULTS) lines.push(`… [${files.length - GLOB_MAX_RESULTS} more]`)
    return ok([...lines, ...coverageNotes(walk)].join('\n'))
  } catch (error) {
    return fail(`Glob failed: ${messageOf(error)}`)
  }
}
