import { perSession } from '../../../services/perSession.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import type { Run } from '../run/run.ts'
import type { PreparedCall } from './prepare.ts'

export type DoomDecision = 'proceed' | 'stop'

const DOOM_LOOP_THRESHOLD = 3
const WINDOW = 6

/** One answer holds for all later runs of its session. */
const decisions = perSession<DoomDecision>()

/** For the approval gate, once the user has answered. */
export function rememberDoomDecision(sessionId: string, decision: DoomDecision): void {
  decisions.set(sessionId, decision)
}

/** The calls of one pass, by their fingerprints. */
export interface LoopWatch {
  /** The newest last. */
  readonly recent: string[]
  /** What went round in a loop that was stopped. It does not run again until something has changed. */
  readonly stopped: Set<string>
}

export const newLoopWatch = (): LoopWatch => ({ recent: [], stopped: new Set() })

/**
 * Asks the user when a call that works is made again and again. Returns what to tell the model when the call must not
 * run.
 */
export async function stopDoomLoop(
  run: Run,
  ctx: ToolContext,
  watch: LoopWatch,
  { name, fingerprint }: PreparedCall,
): Promise<string | null> {
  const { recent, stopped } = watch
  if (stopped.has(fingerprint)) return STOPPED_BEFORE
  recent.push(fingerprint)
  if (recent.length > WINDOW) recent.shift()
  const inRow = recent.length - 1 - recent.findLastIndex((each) => each !== fingerprint)
  if (inRow < DOOM_LOOP_THRESHOLD && !alternatingDoom(recent)) return null

  const decided = decisions.get(run.params.sessionId)
  if (decided === 'proceed') return null
  if (decided === 'stop') {
    breakOff(watch)
    return STOPPED_BEFORE
  }

  run.user.emit({ type: 'doom_loop', tool: name, count: Math.max(inRow, DOOM_LOOP_THRESHOLD) })
  const pattern = inRow < DOOM_LOOP_THRESHOLD ? ', alternating pattern detected' : ''
  const proceed = await ctx.approve({
    kind: 'doom_loop',
    title: 'Repeating tool call detected',
    detail: `${name} is repeating with identical arguments (consecutive ×${inRow}${pattern}). Proceed, or stop this loop?`,
    payload: { toolName: name },
  })
  if (proceed) return null
  breakOff(watch)
  return `[doom loop stopped] You repeated the same tool call with identical arguments and the user chose to stop it. ${NO_ERROR}
Re-think the approach, change the arguments, use a DIFFERENT tool, or explain the blocker.`
}

/** Of calls that take turns all are stopped: one alone would start the loop anew. */
function breakOff({ recent, stopped }: LoopWatch): void {
  for (const each of recent) if (recent.indexOf(each) !== recent.lastIndexOf(each)) stopped.add(each)
  recent.length = 0
}

/** Calls that fail are the failure breaker's concern, so there is no error to name here. */
const NO_ERROR = `EXACT TOOL ERROR: (none)
EXACT FIX: Change the arguments or use a different tool.`

const STOPPED_BEFORE = `[doom loop stopped] This exact tool call already repeated and the user chose to stop it. ${NO_ERROR}
Change the arguments or use a DIFFERENT tool before retrying.`

/** Whether the last call comes back at every other place, or two or three calls take turns. */
export function alternatingDoom(recent: readonly string[]): boolean {
  if (recent.length < 4) return false
  const current = recent.at(-1)
  const places = recent.flatMap((each, at) => (each === current ? [at] : []))
  if (places.length >= 4 && places.every((at, n) => n === 0 || at - (places[n - 1] ?? 0) <= 2)) return true
  if (recent.length < WINDOW) return false
  const kinds = new Set(recent).size
  if (kinds === 2) return recent.every((each, at) => each !== recent[at + 1])
  return kinds === 3 && recent.every((each, at) => at < 3 || each === recent[at - 3])
}
