/*
 * Searches past sessions and continuity facts for one query and merges the results into a single
 * text for the model. Both searches run side by side, and their lines are joined with session hits
 * first. The joined text is passed to markObjections before it is returned, so the check covers
 * the same lines that the model will read.
 */
import { oneLine } from '../../../../shared/base/text.ts'
import type { ContinuityFact } from '../../memory/continuity/record.ts'
import { recallContinuity } from '../../memory/continuity/store.ts'
import { type RecallHit, recallMemory } from '../../memory/recall.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { markObjections } from '../markObjections.ts'

const RECALLED = { kind: 'session', origin: 'recall_memory', where: 'an earlier conversation' } as const

/** Looks for earlier work on a topic: in past conversations, the user model and the facts that were told. */
export async function recallMemoryTool(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const query = asString(args.query).trim()
  if (query === '') return fail('Missing required parameter: query')
  // Keeps the limit a whole number from 1 to 8: 2.7 becomes 2, 0 becomes 1 and 50 becomes 8. It
  // goes to each search separately, so both together can bring twice as many lines.
  const limit = Math.min(8, Math.max(1, Math.floor(asNumber(args.limit, 4))))
  const { workspace, sessionId } = ctx
  // A failure among the continuity facts counts as no facts, while one in recallMemory fails the
  // whole call.
  const [facts, hits] = await Promise.all([
    recallContinuity(workspace, query, { limit }).catch(() => []),
    recallMemory(workspace, query, limit, sessionId),
  ])
  const found = [...hits.map(hitLine), ...facts.map(factLine)]
  if (found.length === 0) return ok('No matching past sessions or DNA patterns found for this query.')
  // An old conversation may hold a page that speaks to the model. It must not do so a second time unseen.
  markObjections(sessionId, RECALLED, found.join('\n'))
  return ok(
    `Found ${found.length} recall hit(s) for "${query}":\n${found.join('\n')}\n\n[To read a hit in full, list_dir + read_file the session file under the app data directory, or continue from its summary.]`,
  )
}

function hitLine({ sessionId, sessionTitle, timestamp, score, excerpt }: RecallHit): string {
  const source = sessionId === 'dna' ? 'DNA' : `session ${sessionId.slice(0, 8)}`
  // Title and excerpt are flattened so that a line break in an old message cannot pass for another
  // entry of the list.
  return `- [${source}] ${oneLine(sessionTitle)} (${timeOf(timestamp)}) score=${score}\n  ${oneLine(excerpt)}`
}

function factLine({ scope, kind, count, text, lastSeen, provenance }: ContinuityFact): string {
  const label = `continuity/${scope}/${kind}${count > 1 ? ` ×${count}` : ''}`
  return `- [${label}] ${text} (last ${timeOf(lastSeen)}, via ${provenance})`
}

function timeOf(time: number): string {
  const date = new Date(time)
  // Zero counts as unknown, and an invalid date must not reach toISOString, which would throw. The
  // time shown is UTC, cut to the minute, as in "2026-03-04 12:00".
  return time && !Number.isNaN(date.getTime())
    ? date.toISOString().slice(0, 16).replace('T', ' ')
    : 'unknown date'
}
