import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { pickLang } from '../../../i18n/translator.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { FLOW_STEP_LABELS } from './texts.ts'

export interface FlowGateResult {
  ok: boolean
  /** The agent is at work: the prompt waits for its turn. */
  queued: boolean
  /** The folder of a flow that belongs to one. */
  flowWs?: string
  /** Why not, in the user's language. */
  reason?: string
}

const REFUSALS = {
  session: {
    en: 'No active session — start one first',
    ar: 'لا توجد جلسة نشطة — أنشئ جلسة أولاً',
  },
  command: {
    en: 'This flow prompt starts with “/” — that is a chat command, not a runnable agent turn. Remove the leading /.',
    ar: 'طلب المسار يبدأ بـ «/» — هذا أمر محادثة ولن يُشغَّل كدور وكيل. أزل الرمز /.',
  },
  workspace: { en: 'Open a workspace first', ar: 'افتح مساحة العمل أولاً' },
}

/** Whether a flow may run now. */
export function flowRunGate(
  { prompt, scope }: Pick<FlowRecord, 'prompt' | 'scope'>,
  hasSession: boolean,
  workspace: string,
  running: boolean,
  isArabic = false,
): FlowGateResult {
  const flowWs = scope === 'workspace' ? workspace.trim() : undefined
  const refusal = !hasSession
    ? REFUSALS.session
    : prompt.trim().startsWith('/')
      ? REFUSALS.command
      : flowWs === ''
        ? REFUSALS.workspace
        : null
  if (refusal) return { ok: false, queued: false, reason: pickLang(isArabic ? 'ar' : 'en', refusal) }
  return { ok: true, queued: running, ...(flowWs && { flowWs }) }
}

export interface FlowRunResult {
  reason: 'ok' | 'send-failed' | 'no-turn' | 'timeout' | 'record-failed'
  ok: boolean
  sent: boolean
  settled: boolean
  recorded: boolean
  startedAt: number
  settledAt?: number
  /** Why it could not be sent. */
  detail?: string
}

export interface FlowRunOptions {
  /** Sends the text into the chat. */
  send: (text: string) => Promise<unknown>
  isRunning: () => boolean
  /** Hears whether the chat runs, at each change of the store. Gives back what ends that. */
  subscribe: (hear: (running: boolean) => void) => () => void
  record: (id: string, workspace?: string) => Promise<boolean>
  ws?: string | undefined
  now?: () => number
  setTimeoutFn?: (done: () => void, ms: number) => unknown
  clearTimeoutFn?: (timer: never) => void
  timeoutMs?: number
}

/** Sends the prompt, waits for the end of the turn, and only then counts the run. Never rejects. */
export async function executeFlowRun(
  { id, prompt }: Pick<FlowRecord, 'id' | 'prompt'>,
  options: FlowRunOptions,
): Promise<FlowRunResult> {
  const { send, isRunning, subscribe, record, ws, now = Date.now } = options
  const startedAt = now()
  // A turn that is under way counts: the prompt waits behind it.
  let hasRun = isRunning()
  let settledAt: number | undefined
  let wake = () => {}
  const settling = new Promise<void>((resolve) => {
    wake = resolve
  })
  const unsubscribe = subscribe((running) => {
    if (running) hasRun = true
    else if (hasRun && settledAt === undefined) {
      settledAt = now()
      wake()
    }
  })
  const result = (reason: FlowRunResult['reason'], more?: Partial<FlowRunResult>): FlowRunResult => ({
    reason,
    ok: reason === 'ok',
    sent: true,
    settled: settledAt !== undefined,
    recorded: reason === 'ok',
    startedAt,
    ...(settledAt !== undefined && { settledAt }),
    ...more,
  })

  try {
    await send(prompt)
    hasRun ||= isRunning()
    if (!hasRun) return result('no-turn')
    if (settledAt === undefined) await withinTime(settling, options)
    if (settledAt === undefined) return result('timeout')
  } catch (error) {
    return result('send-failed', { sent: false, detail: errorTextOf(error) || String(error) })
  } finally {
    unsubscribe()
  }
  const isRecorded = await record(id, ws).catch(() => false)
  return result(isRecorded === true ? 'ok' : 'record-failed')
}

async function withinTime(
  settling: Promise<void>,
  {
    setTimeoutFn = setTimeout,
    clearTimeoutFn = clearTimeout as (timer: never) => void,
    timeoutMs = 120_000,
  }: FlowRunOptions,
): Promise<void> {
  let timer: unknown
  const late = new Promise<void>((resolve) => {
    timer = setTimeoutFn(resolve, timeoutMs)
  })
  await Promise.race([settling, late])
  clearTimeoutFn(timer as never)
}

export type FlowRunStatus = 'running' | 'done' | 'error'

/** What is known of a run, beside its status. */
export interface FlowStepInfo {
  sent?: boolean
  queued?: boolean
  recorded?: boolean
  recordError?: boolean
  noTurn?: boolean
  timedOut?: boolean
}

export interface FlowRunStep {
  id: 'gate' | 'sent' | 'running' | 'recorded' | 'finished'
  label: string
  state: 'done' | 'active' | 'pending' | 'error'
}

/** How far a run has come. */
export function flowRunSteps(
  status: FlowRunStatus,
  { sent, queued, recorded, recordError, noTurn, timedOut }: FlowStepInfo,
  isArabic = false,
): FlowRunStep[] {
  const isOver = status !== 'running'
  const step = (
    id: FlowRunStep['id'],
    state: FlowRunStep['state'],
    label: keyof typeof FLOW_STEP_LABELS = id,
  ): FlowRunStep => ({ id, state, label: flowStepLabel(label, isArabic) })
  return [
    step('gate', 'done'),
    step('sent', sent ? 'done' : 'active'),
    step('running', isOver ? 'done' : 'active', queued && !sent ? 'queued' : 'running'),
    step('recorded', recordError || noTurn || timedOut ? 'error' : recorded ? 'done' : 'pending'),
    step('finished', isOver ? status : 'pending'),
  ]
}

const flowStepLabel = (step: keyof typeof FLOW_STEP_LABELS, isArabic: boolean): string =>
  pickLang(isArabic ? 'ar' : 'en', FLOW_STEP_LABELS[step])
