import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { PUSHES } from '../../../../shared/bridge/pushes.ts'
import type { SubagentEvent, SubagentRecord, SubagentToolCall } from '../../../../shared/run/subagents.ts'
import { platform } from '../../../platform/index.ts'
import { writeAtomic } from '../../../services/files/atomicWrite.ts'
import { jsonStore, jsonText } from '../../../services/files/jsonStore.ts'
import { logOnce } from '../../../services/log/logOnce.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { progressPct, rowOf, withCall } from './row.ts'

/*
 * What became of every subagent, for the page and for the next start of the program. It holds no secrets, and nothing
 * that goes wrong here reaches the subagent.
 */

const MAX_ROWS = 80
/** Steps follow each other fast: they are written together. */
const WRITE_MS = 300

export const RETRY_HINT =
  'Retry: open the Subagents panel → "Retry failed" on this row, or ask the parent agent to re-delegate the task with a corrected prompt.'

const ABORTED = 'subagent was aborted'

export const isSubagentTimeoutMessage = (message: string): boolean =>
  /\b(time out|timed out|timeout)\b/i.test(message)

/** What is known of a subagent before it begins. */
export type StartedSubagent = Pick<SubagentRecord, 'label' | 'role' | 'description' | 'prompt' | 'total'> &
  Partial<Pick<SubagentRecord, 'workspace' | 'sessionId' | 'background' | 'attempt' | 'timeoutMs'>>

export function startSubagent(given: StartedSubagent): SubagentRecord {
  const { description, prompt } = given
  const row = rowOf({
    ...given,
    description: redactSecrets(description),
    prompt: redactSecrets(prompt),
    status: 'running',
  })
  rows = [row, ...allRows()].slice(0, MAX_ROWS)
  void writeNow()
  tell({ type: 'started', record: row })
  return row
}

/** Does nothing where nothing has changed, or where the subagent has ended. */
export function progressSubagent(id: string, done: number, total?: number, step = ''): void {
  const row = getSubagent(id)
  if (row?.status !== 'running') return
  const next = {
    ...row,
    done,
    total: total ?? row.total,
    step: oneLine(redactSecrets(step), 120) || row.step,
  }
  if (next.done === row.done && next.total === row.total && next.step === row.step) return
  const pct = progressPct(next.done, next.total)
  const record = put(rowOf({ ...next, pct }))
  tell({ type: 'progress', record, pct, ...(record.step && { step: record.step }) })
}

/** A call of a subagent as it begins, and once more with its outcome. */
export function recordSubagentToolCall(id: string, given: SubagentToolCall): void {
  const row = getSubagent(id)
  if (!row) return
  const { input, output } = given
  const call = {
    ...given,
    ...(input !== undefined && { input: redactSecrets(input) }),
    ...(output !== undefined && { output: redactSecrets(output) }),
  }
  tell({ type: 'toolcall', record: put(withCall(row, call)), id, call })
}

const SUMMARY_CHARS = 600

/** Keeps the end of the answer: that is where the result stands. */
export function finishSubagent(id: string, answer: string): void {
  end(id, 'finished', { status: 'done', summary: redactSecrets(answer).slice(-SUMMARY_CHARS) })
}

export function failSubagent(id: string, reason: string, timedOut = isSubagentTimeoutMessage(reason)): void {
  const error = redactSecrets(reason).trim() || 'subagent failed'
  const row = end(id, 'failed', {
    status: 'error',
    error,
    retryHint: RETRY_HINT,
    ...(timedOut && { timedOut }),
  })
  if (!row) return
  const text = `[subagent ${row.label}] FAILED — ${error}${timedOut ? ' (timeout)' : ''}. ${RETRY_HINT}`
  emitSubagentNotice({ text, kind: 'error', subagentId: id })
}

export function abortSubagent(id: string): void {
  const row = end(id, 'aborted', { status: 'aborted', error: ABORTED })
  if (!row) return
  emitSubagentNotice({
    text: `[subagent ${row.label}] ABORTED — ${ABORTED}.`,
    kind: 'warn',
    subagentId: id,
  })
}

export function emitSubagentNotice(notice: NonNullable<SubagentEvent['notice']>): void {
  tell({ type: 'notice', notice })
}

/** For a new row that repeats the work of an older one. */
export const announceRetry = (record: SubagentRecord): void => tell({ type: 'retried', record })

/** Those of a folder, with those that belong to no conversation; the newest first. */
export function listSubagents(workspace = ''): SubagentRecord[] {
  const folder = workspace.trim()
  return allRows()
    .filter((row) => !folder || row.workspace === folder || !row.sessionId)
    .sort((a, b) => b.startedAt - a.startedAt)
}

export const getSubagent = (id: string): SubagentRecord | null =>
  allRows().find((row) => row.id === id) ?? null

export async function clearSubagents(): Promise<{ ok: boolean }> {
  rows = []
  const ok = await writeNow()
  if (ok) tell({ type: 'cleared' })
  return { ok }
}

/** The newest first. Read once, and from then on kept here: a subagent tells of several steps a second. */
let rows: readonly SubagentRecord[] | null = null

const ledgerPath = () => join(platform().paths.userData(), 'subagents.json')

const stored = jsonStore<SubagentRecord[]>(
  ledgerPath,
  (raw) => (Array.isArray(raw) ? raw.filter(isRecord).map(rowOf) : null),
  () => [],
)

/** Whoever was at work when the program died does not come back. */
const allRows = (): readonly SubagentRecord[] =>
  (rows ??= stored
    .read()
    .map((row) => (row.status === 'running' ? { ...row, status: 'aborted', error: ABORTED } : row)))

function put(row: SubagentRecord): SubagentRecord {
  rows = allRows().map((each) => (each.id === row.id ? row : each))
  timer ??= setTimeout(() => void writeNow(), WRITE_MS).unref()
  return row
}

/** Null for a subagent that has ended already: the first word counts. */
function end(
  id: string,
  type: 'finished' | 'failed' | 'aborted',
  outcome: Partial<SubagentRecord>,
): SubagentRecord | null {
  const row = getSubagent(id)
  if (row?.status !== 'running') return null
  const endedAt = Date.now()
  const record = put(rowOf({ ...row, ...outcome, endedAt, durationMs: Math.max(0, endedAt - row.startedAt) }))
  void writeNow()
  tell({ type, record })
  return record
}

const tell = (event: SubagentEvent): void => platform().send(PUSHES.onSubagentsEvent, event)

let timer: NodeJS.Timeout | undefined
let lastWrite: Promise<boolean> = Promise.resolve(true)

/** Each row is a record of its own that never changes, so most of them are put into words once. */
const texts = new WeakMap<SubagentRecord, string>()

function textOf(row: SubagentRecord): string {
  const text = texts.get(row) ?? jsonText([row]).slice(2, -2)
  texts.set(row, text)
  return text
}

function writeNow(): Promise<boolean> {
  clearTimeout(timer)
  timer = undefined
  lastWrite = writeAtomic(ledgerPath(), `[\n${allRows().map(textOf).join(',\n')}\n]`).then(
    () => true,
    (error: unknown) => {
      logOnce('warn', 'agent', `the ledger of subagents could not be written: ${messageOf(error)}`)
      return false
    },
  )
  return lastWrite
}

/** For a program that is about to end. */
export async function ledgerWritten(): Promise<void> {
  await (timer ? writeNow() : lastWrite)
}
