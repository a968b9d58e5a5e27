import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import type { SubagentRecord, SubagentToolCall } from '../../../../shared/run/subagents.ts'

const MAX_CALLS = 120

const STATUSES = ['running', 'done', 'error', 'aborted'] as const satisfies SubagentRecord['status'][]

/** A row of the ledger, whatever the file holds in its place. */
export function rowOf(raw: Record<string, unknown>): SubagentRecord {
  const { startedAt, endedAt, durationMs, summary, error, step, retryHint, pct, timeoutMs, toolCalls } = raw
  return {
    id: textOf(raw.id, 80) || randomUUID(),
    label: textOf(raw.label, 120) || 'subagent',
    role: textOf(raw.role, 60) || 'general',
    description: textOf(raw.description, 300),
    prompt: textOf(raw.prompt, 8000),
    status: STATUSES.find((each) => each === raw.status) ?? 'done',
    done: countOf(raw.done),
    total: countOf(raw.total),
    startedAt: countOf(startedAt) || Date.now(),
    workspace: textOf(raw.workspace, 500),
    sessionId: textOf(raw.sessionId, 120),
    background: raw.background === true,
    attempt: countOf(raw.attempt),
    ...(typeof endedAt === 'number' && { endedAt }),
    ...(typeof durationMs === 'number' && { durationMs }),
    ...(typeof summary === 'string' && { summary: textOf(summary, 800) }),
    ...(typeof error === 'string' && { error: textOf(error, 400) }),
    ...(typeof step === 'string' && { step: textOf(step, 120) }),
    ...(typeof retryHint === 'string' && { retryHint: textOf(retryHint, 300) }),
    ...(typeof pct === 'number' && { pct: Math.min(100, Math.max(0, Math.round(pct))) }),
    ...(typeof timeoutMs === 'number' && { timeoutMs: countOf(timeoutMs) }),
    ...(raw.timedOut === true && { timedOut: true }),
    ...(Array.isArray(toolCalls) && {
      toolCalls: toolCalls.flatMap((call) => callOf(call) ?? []).slice(-MAX_CALLS),
    }),
  }
}

/** Null for a call without a name. */
function callOf(raw: unknown): SubagentToolCall | null {
  if (!isRecord(raw)) return null
  const { toolCallId, input, output, status } = raw
  const name = oneLine(textOf(raw.name, 400), 80)
  if (!name) return null
  return {
    name,
    status: status === 'running' || status === 'error' ? status : 'done',
    at: countOf(raw.at) || Date.now(),
    ...(typeof toolCallId === 'string' && { toolCallId: textOf(toolCallId, 120) }),
    ...(typeof input === 'string' && { input: textOf(input, 1200) }),
    ...(typeof output === 'string' && { output: textOf(output, 4000) }),
  }
}

/** The row with a new call, or with what has become of an earlier one. */
export function withCall(row: SubagentRecord, given: SubagentToolCall): SubagentRecord {
  const call = callOf(given)
  if (!call) return row
  const calls = row.toolCalls ?? []
  const at = calls.findIndex((each) => keyOf(each) === keyOf(call))
  return { ...row, toolCalls: at < 0 ? [...calls, call].slice(-MAX_CALLS) : calls.with(at, call) }
}

const keyOf = ({ toolCallId, name, at }: SubagentToolCall) =>
  toolCallId ? `id:${toolCallId}` : `${name}:${at}`

export const progressPct = (done: number, total: number): number =>
  total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 0

const textOf = (value: unknown, limit: number): string =>
  typeof value === 'string' ? value.slice(0, limit) : ''

function countOf(value: unknown): number {
  const count = Math.floor(Number(value))
  return Number.isFinite(count) ? Math.max(0, count) : 0
}
