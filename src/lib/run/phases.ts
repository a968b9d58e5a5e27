import type { Bilingual } from '../../../shared/run/vocabulary.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { type Action, traitOf } from '../../../shared/tools/traits.ts'
import { hasOpenThinking } from './thinking.ts'

/** The kinds of work that a run goes through. */
export const RUN_PHASES = ['think', 'work', 'build', 'run', 'prove'] as const
export type RunPhase = (typeof RUN_PHASES)[number]

/** The steps of a run, as they are shown beside each other. */
export const PHASE_NAMES: Record<RunPhase, Bilingual> = {
  think: { en: 'THINK', ar: 'تفكير' },
  work: { en: 'WORK', ar: 'فحص' },
  build: { en: 'BUILD', ar: 'بناء' },
  run: { en: 'RUN', ar: 'تشغيل' },
  prove: { en: 'PROVE', ar: 'إثبات' },
}

const PHASE_OF: Record<Action, RunPhase> = {
  read: 'work',
  search: 'work',
  browse: 'work',
  create: 'build',
  edit: 'build',
  move: 'build',
  delete: 'build',
  run: 'run',
  test: 'run',
  plan: 'think',
  mcp: 'work',
}

/** Where a call of a tool belongs. */
export const toolPhase = (tool = ''): RunPhase => PHASE_OF[traitOf(tool).does]

const PROOF_CARDS = new Set<unknown>(['verify', 'review-findings', 'task-report'])

/** The notices of whatever judges the work. Their words come in the user's language. */
const PROOF_NOTICES = new Set<unknown>([
  'audit',
  'budget',
  'critic',
  'fake',
  'goal',
  'mutation',
  'proof',
  'redgreen',
  'regression',
  'run_and_show',
  'self_critique',
  'verify',
])

const PROOF_LINE =
  /^\s*\[(?:mutation gate|red→green|regression|fake-test gate|claim audit|critic|proof|false-done|goal verifier|budget|varova agency gate)/i

/** Where an assistant row belongs that is no tool row. */
export const rowPhase = ({ model, noticeKind, content }: ChatMessage): RunPhase =>
  PROOF_CARDS.has(model) || PROOF_NOTICES.has(noticeKind) || PROOF_LINE.test(content) ? 'prove' : 'think'

/** What the agent is doing now. */
export type Activity = RunPhase | 'approval' | 'wait'

/** A reply that hasn't grown for this long is waited for. */
const QUIET_MS = 4500

/** Only the newest row tells. `quietMs`: how long the reply has not grown. */
export function currentPhase(rows: readonly ChatMessage[], quietMs: number): Activity {
  const last = rows.at(-1)
  if (last?.kind === 'tool_call') {
    return answeredCalls(rows).has(last.toolCallId) ? 'work' : toolPhase(last.toolName)
  }
  if (last?.role !== 'assistant' || !last.streaming) return 'work'
  const onlyThinks = !last.content.trim() && Boolean(last.thinking?.trim())
  if (onlyThinks || hasOpenThinking(last.content)) return 'think'
  return quietMs > QUIET_MS ? 'wait' : 'build'
}

/** The word for it, as the end of its key "chat.gerund.…". */
export const MOODS: Record<Activity, string> = {
  think: 'thinking',
  work: 'exploring',
  build: 'building',
  run: 'verifying',
  prove: 'verifying',
  approval: 'planning',
  wait: 'thinking',
}

export type StepState = 'active' | 'done' | 'pending'

/** The rows since then. A long conversation costs nothing: it looks from the end. */
export const rowsSince = (rows: readonly ChatMessage[], since: number): readonly ChatMessage[] =>
  rows.slice(rows.findLastIndex(({ timestamp }) => timestamp < since) + 1)

/** How far the run that began at `since` has come. */
export function runSteps(all: readonly ChatMessage[], since: number): Record<RunPhase, StepState> {
  const rows = rowsSince(all, since)
  const answered = answeredCalls(rows)
  const steps: Record<RunPhase, StepState> = {
    think: 'pending',
    work: 'pending',
    build: 'pending',
    run: 'pending',
    prove: 'pending',
  }
  const count = (phase: RunPhase, isActive: boolean) => {
    if (steps[phase] !== 'active') steps[phase] = isActive ? 'active' : 'done'
  }
  for (const row of rows) {
    if (row.kind === 'tool_call') count(toolPhase(row.toolName), !answered.has(row.toolCallId))
    else if (PROOF_CARDS.has(row.model)) count('prove', false)
    else if (row.role === 'assistant') count('think', row.streaming === true)
  }
  const hasBegun = RUN_PHASES.some((phase) => steps[phase] !== 'pending')
  return hasBegun ? steps : { ...steps, think: 'active' }
}

const answeredCalls = (rows: readonly ChatMessage[]) =>
  new Set(rows.filter((row) => row.kind === 'tool_result').map((row) => row.toolCallId))
