import type { JournalLine } from '../../../../shared/journal.ts'
import { isTyped } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { type Clipped, clipText } from './words.ts'

type StepKind = 'user' | 'assistant' | 'tool_call' | 'tool_result' | 'milestone'

export interface ReplayStep {
  /** From 1. */
  index: number
  kind: StepKind
  /** The tool, or what kind of step it is. */
  label: string
  at?: number
  /** The records that it was put together from. */
  sources: ('session' | 'journal')[]
  input?: Clipped
  output?: Clipped
  ok?: boolean
  /** Of a result: the number of its call. */
  pairedWith?: number
  /** A result without a call. */
  unpairedResult?: boolean
  /** Of a call, as the journal has measured it. */
  durationMs?: number
}

export interface TrajectoryReplay {
  /** The first of all steps. */
  steps: ReplayStep[]
  stepsTotal: number
  /** Calls among the steps that are shown. */
  toolCalls: number
  /** The tool of every call that is on record, also those of subagents: once a call. */
  calledTools: string[]
}

const MAX_STEPS = 160
const MAX_CHARS = 1200
const MAX_REASONING = 400
/** The journal hears of a result a moment before the page does. */
const NEAR_MS = 2000

/** What a conversation and its journals say that was done, step by step. */
export function buildTrajectoryReplay(
  rows: readonly ChatMessage[],
  journal: readonly JournalLine[],
): TrajectoryReplay {
  const recorded = rows.flatMap((row) => {
    const kind = kindOf(row)
    return kind ? [{ row, step: stepOf(row, kind) }] : []
  })
  recorded.forEach(({ step }, at) => {
    step.index = at + 1
  })
  pairResults(recorded)
  const leftOver = addTimes(
    recorded.map(({ step }) => step),
    journal,
  )

  // Long texts are cut only where they are shown.
  for (const { row, step } of recorded.slice(0, MAX_STEPS)) Object.assign(step, textsOf(row, step.kind))
  const all = [...recorded.map(({ step }) => step), ...journal.flatMap(milestoneOf)]
  const steps = all.slice(0, MAX_STEPS).map((step, at) => ({ ...step, index: at + 1 }))
  return {
    steps,
    stepsTotal: all.length,
    toolCalls: steps.filter(({ kind }) => kind === 'tool_call').length,
    calledTools: [
      ...recorded.flatMap(({ row, step }) =>
        row.toolName && (step.kind === 'tool_call' || step.unpairedResult) ? [row.toolName] : [],
      ),
      ...leftOver,
    ],
  }
}

function kindOf(row: ChatMessage): StepKind | null {
  if (row.kind === 'tool_call' || row.kind === 'tool_result') return row.kind
  if (row.role === 'assistant') return 'assistant'
  // What the engine says in the user's place is none of their words.
  return row.role === 'user' && isTyped(row) ? 'user' : null
}

const stepOf = (row: ChatMessage, kind: StepKind): ReplayStep => ({
  index: 0,
  kind,
  label: kind === 'tool_call' || kind === 'tool_result' ? row.toolName?.slice(0, 120) || 'tool' : kind,
  ...(Number.isFinite(row.timestamp) && { at: row.timestamp }),
  sources: ['session'],
  ...(kind === 'tool_result' && typeof row.resultOk === 'boolean' && { ok: row.resultOk }),
})

function textsOf({ content, thinking }: ChatMessage, kind: StepKind): Pick<ReplayStep, 'input' | 'output'> {
  const said = clipText(content, MAX_CHARS)
  const thought = kind === 'assistant' ? clipText(thinking, MAX_REASONING) : null
  const [input, output] = kind === 'user' || kind === 'tool_call' ? [said, null] : [thought, said]
  return { ...(input?.text && { input }), ...(output?.text && { output }) }
}

/** Finds the call of each result: by its id, or else the first one of that tool. */
function pairResults(recorded: readonly { row: ChatMessage; step: ReplayStep }[]): void {
  const byId = new Map<string, ReplayStep>()
  const byTool = new Map<string, ReplayStep>()
  for (const { row, step } of recorded) {
    if (step.kind === 'tool_call') {
      if (row.toolCallId) byId.set(row.toolCallId, step)
      if (!byTool.has(step.label)) byTool.set(step.label, step)
    }
    if (step.kind !== 'tool_result') continue
    const call = row.toolCallId ? byId.get(row.toolCallId) : byTool.get(step.label)
    if (call) step.pairedWith = call.index
    else step.unpairedResult = true
  }
}

/**
 * Gives each call the time that its journal line says. A file holds one day and the calls of subagents as well, so a
 * line belongs to a call only if it names the same tool and was written when the result came. Returns the tools of the
 * lines that are left.
 */
function addTimes(steps: readonly ReplayStep[], journal: readonly JournalLine[]): string[] {
  const lines = new Map<string, JournalLine[]>()
  for (const line of journal) {
    if (line.type !== 'tool' || typeof line.name !== 'string') continue
    const known = lines.get(line.name)
    if (known) known.push(line)
    else lines.set(line.name, [line])
  }
  for (const result of steps) {
    const call = result.pairedWith && steps[result.pairedWith - 1]
    const own = lines.get(result.label)
    if (!call || !own || result.at === undefined) continue
    const line = nearest(own, result.at)
    if (!line) continue
    own.splice(own.indexOf(line), 1)
    if (typeof line.ms === 'number' && line.ms >= 0) {
      call.durationMs = line.ms
      call.sources = ['session', 'journal']
    }
    if (result.ok === undefined && typeof line.ok === 'boolean') {
      result.ok = line.ok
      result.sources = ['session', 'journal']
    }
  }
  return [...lines].flatMap(([name, left]) => left.map(() => name))
}

function nearest(lines: readonly JournalLine[], time: number): JournalLine | undefined {
  const distance = ({ at }: JournalLine) =>
    typeof at === 'number' ? Math.abs(at - time) : Number.POSITIVE_INFINITY
  let best: JournalLine | undefined
  for (const line of lines)
    if (distance(line) <= NEAR_MS && (!best || distance(line) < distance(best))) best = line
  return best
}

const MILESTONES = new Set<unknown>(['task_report', 'finish', 'continue', 'memory_snapshot', 'preview_open'])
const LISTS = ['decisions', 'filesTouched', 'preferences', 'pendingSteps']

function milestoneOf(line: JournalLine): ReplayStep[] {
  if (!MILESTONES.has(line.type)) return []
  const named = (name: string, value: unknown, limit = MAX_CHARS) => {
    const { text } = clipText(typeof value === 'number' ? String(value) : value, limit)
    return text && `${name}=${text}`
  }
  const parts = [
    named('outcome', line.outcome),
    named('stop', line.stopReason, 80),
    named('round', line.round),
    named('hint', line.hint),
    clipText(line.summary, MAX_CHARS).text,
    named('howToRun', line.howToRun, 200),
    ...LISTS.map((name) => {
      const items = Array.isArray(line[name]) ? line[name].slice(0, 8) : []
      const texts = items.map((item) => clipText(item, 160).text).filter(Boolean)
      return texts.length > 0 && `${name}=${texts.join(' | ')}`
    }),
  ].filter(Boolean)
  if (parts.length === 0) return []
  return [
    {
      index: 0,
      kind: 'milestone',
      label: String(line.type),
      ...(typeof line.at === 'number' && { at: line.at }),
      sources: ['journal'],
      output: clipText(parts.join(' · '), MAX_CHARS),
    },
  ]
}
