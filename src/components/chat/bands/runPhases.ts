import type { ChatMessage } from '../../../../shared/session.ts'
import { hasOpenThinking } from '../body/thinking.ts'
import { lookOf } from '../tool/looks.ts'

/** The kinds of work that a run goes through. */
export const RUN_PHASES = ['think', 'work', 'build', 'run', 'prove'] as const
export type RunPhase = (typeof RUN_PHASES)[number]

const PROOF_CARDS = new Set<unknown>(['verify', 'review-findings', 'task-report'])

const PROOF_LINE =
  /^\s*\[(?:mutation gate|red→green|regression|fake-test gate|claim audit|critic|proof|false-done|goal verifier|budget|varova agency gate)/i

/** Where an assistant row belongs that is no tool row. */
export const rowPhase = ({ model, content }: ChatMessage): RunPhase =>
  PROOF_CARDS.has(model) || PROOF_LINE.test(content) ? 'prove' : 'think'

/** What the agent is doing now. */
export type Activity = RunPhase | 'approval' | 'wait'

/** A reply that hasn't grown for this long is waited for. */
const QUIET_MS = 4500

/** Only the newest row tells. `quietMs`: how long the reply has not grown. */
export function currentPhase(rows: readonly ChatMessage[], quietMs: number): Activity {
  const last = rows.at(-1)
  if (last?.kind === 'tool_call') {
    return answeredCalls(rows).has(last.toolCallId) ? 'work' : lookOf(last.toolName ?? '').phase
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

/** How far the run that began at `since` has come. */
export function runSteps(rows: readonly ChatMessage[], since: number): Record<RunPhase, StepState> {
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
    if (row.timestamp < since) continue
    if (row.kind === 'tool_call') count(lookOf(row.toolName ?? '').phase, !answered.has(row.toolCallId))
    else if (PROOF_CARDS.has(row.model)) count('prove', false)
    else if (row.role === 'assistant') count('think', row.streaming === true)
  }
  const hasBegun = RUN_PHASES.some((phase) => steps[phase] !== 'pending')
  return hasBegun ? steps : { ...steps, think: 'active' }
}

const answeredCalls = (rows: readonly ChatMessage[]) =>
  new Set(rows.filter((row) => row.kind === 'tool_result').map((row) => row.toolCallId))
