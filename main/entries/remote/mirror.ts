import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { splitPictures } from '../../../shared/run/pictures.ts'
import type { RunUsage } from '../../../shared/run/usage.ts'
import { type LiveRun, watchRuns } from '../runs/liveRuns.ts'
import type { PhoneRow, PhoneTodo, PhoneUsage } from './phone/wire.ts'

/** A row of what a phone reads. It grows while words arrive. */
export interface MirrorRow {
  role: PhoneRow['role']
  kind?: Exclude<PhoneRow['kind'], ''>
  text: string
  thinking?: true
  toolName?: string
  ok?: boolean
  at: number
}

/** A run as a phone follows it. */
export interface Followed {
  run: LiveRun
  rows: MirrorRow[]
  todos: PhoneTodo[]
}

const MAX_ROWS = 300
const NOTHING: PhoneUsage = { inputTokens: 0, outputTokens: 0, costUsd: 0 }

/** By their runs, the oldest first. */
const atWork = new Map<LiveRun, Followed>()
/** The run that began last; when none is at work, the one that ended last. */
let newest: Followed | undefined
let used = NOTHING

export const followed = (): Followed | undefined => newest
export const usedSoFar = (): PhoneUsage => used

/** Nobody waits at a phone for a scheduled run: it asks nothing, and ends by itself. */
export const isForPhones = ({ from }: LiveRun): boolean => from !== 'schedule'

/** Follows every run that a phone may see, from now on. Gives back the end of it. */
export function startMirror(): () => void {
  /** What each run has used in all, as it last said. */
  const sums = new WeakMap<LiveRun, PhoneUsage>()
  const stop = watchRuns({
    began(run) {
      if (!isForPhones(run)) return
      const isSame = newest?.run.sessionId === run.sessionId
      newest = {
        run,
        rows: isSame && newest ? [...newest.rows] : [],
        todos: isSame && newest ? newest.todos : [],
      }
      atWork.set(run, newest)
    },
    heard(run, event) {
      const seen = atWork.get(run)
      if (!seen) return
      seen.rows = withEvent(seen.rows, event, Date.now())
      if (event.type === 'todo')
        seen.todos = event.todos.map(({ content, status }) => ({ text: content, status }))
      if (event.type !== 'message_end') return
      const { sum, added } = usageOf(event.usage, sums.get(run))
      if (sum) sums.set(run, sum)
      used = addUsage(used, added)
    },
    ended(run) {
      atWork.delete(run)
      newest = [...atWork.values()].at(-1) ?? newest
    },
  })
  return () => {
    stop()
    atWork.clear()
    newest = undefined
    used = NOTHING
  }
}

const ROWS: { [T in AgentEvent['type']]?: (event: EventOf<T>) => Omit<MirrorRow, 'at'> } = {
  text_delta: ({ text }) => ({ role: 'assistant', text }),
  think_delta: ({ text }) => ({ role: 'assistant', text, thinking: true }),
  tool_start: ({ name, args }) => ({
    role: 'tool',
    kind: 'tool_call',
    toolName: name,
    text: typeof args === 'string' ? args : JSON.stringify(args ?? {}),
  }),
  // A picture has megabytes, and no phone is shown it.
  tool_result: ({ output, ok }) => ({
    role: 'tool',
    kind: 'tool_result',
    text: splitPictures(output).text,
    ok,
  }),
  sys_notice: ({ text }) => ({ role: 'assistant', kind: 'notice', text }),
  error: ({ message }) => ({ role: 'assistant', kind: 'error', text: message }),
  aborted: () => ({ role: 'assistant', kind: 'state', text: '' }),
  turn_end: () => ({ role: 'assistant', kind: 'state', text: '' }),
}

/** The rows with what an event adds to them. Words go on in the row that they belong to. */
export function withEvent(rows: MirrorRow[], event: AgentEvent, at: number): MirrorRow[] {
  const draw = ROWS[event.type] as ((event: AgentEvent) => Omit<MirrorRow, 'at'>) | undefined
  if (!draw) return rows
  const row = draw(event)
  const last = rows.at(-1)
  const goesOn = last && !row.kind && !last.kind && last.thinking === row.thinking
  if (goesOn) last.text += row.text
  else rows.push({ ...row, at })
  return rows.slice(-MAX_ROWS)
}

/** Some providers tell what the whole run has used so far, others only what the last turn has. */
function usageOf(usage: RunUsage, before = NOTHING): { added: PhoneUsage; sum?: PhoneUsage } {
  const { runInput, runOutput = 0, runCost = 0 } = usage
  if (runInput === undefined) return { added: usage }
  const sum = { inputTokens: runInput, outputTokens: runOutput, costUsd: runCost }
  return { sum, added: addUsage(sum, before, -1) }
}

const addUsage = (one: PhoneUsage, other: PhoneUsage, sign = 1): PhoneUsage => ({
  inputTokens: one.inputTokens + sign * other.inputTokens,
  outputTokens: one.outputTokens + sign * other.outputTokens,
  costUsd: one.costUsd + sign * other.costUsd,
})
