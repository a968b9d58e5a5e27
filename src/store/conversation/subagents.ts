/*
 * Keeps the dashboard of subagents in step with the ledger behind the bridge. A full load replaces
 * the records, while single events are folded in by a function that returns just the changed
 * state. Both ways pass tool calls through one merge, so a call that arrives twice stays one
 * entry. Records, steps and calls are held apart and joined by the subagent's id.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { SubagentEvent, SubagentRecord, SubagentToolCall } from '../../../shared/run/subagents.ts'
import { errorTextOf } from '../../lib/errors.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall, bridgeProbe } from '../bridge.ts'
import type { AppState } from '../state.ts'
import { tell } from '../tell.ts'

export interface SubagentActions {
  loadSubagents(): Promise<void>
  retrySubagent(id: string): Promise<void>
  /** Whether it has worked. */
  clearSubagents(): Promise<boolean>
  openSubagentDetail(id: string): void
  closeSubagentDetail(): void
}

/**
 * The action and the 'cleared' event both leave this state. Anything new that is kept by subagent
 * id belongs here too, or it outlives its record.
 */
const NO_SUBAGENTS: Partial<AppState> = {
  subagents: [],
  subagentSteps: {},
  subagentToolCalls: {},
  subagentDetailId: null,
}

export const subagentSlice: Slice<SubagentActions> = (set, get) => ({
  async loadSubagents() {
    set({ subagentsLoading: true })
    const { workspace } = get()
    // A failure becomes its text, so one value holds either the records or the reason, and the
    // check for a string tells them apart.
    const subagents = await readLedger(workspace).catch((error) => errorTextOf(error) || String(error))
    // The workspace may have changed during the wait. The old answer is dropped then, and the
    // loading flag is left to whichever load is newer.
    if (get().workspace !== workspace) return
    if (typeof subagents === 'string') return set({ subagentsLoading: false, subagentsError: subagents })
    set((s) => ({
      subagents,
      subagentsLoading: false,
      subagentsError: null,
      subagentToolCalls: {
        ...s.subagentToolCalls,
        ...Object.fromEntries(
          subagents.map(({ id, toolCalls = [] }) => [id, mergeToolCalls(s.subagentToolCalls[id], toolCalls)]),
        ),
      },
    }))
  },

  async retrySubagent(id) {
    const answer = await bridgeCall('subagentsRetry', id)
    if (answer?.ok) {
      await get().loadSubagents()
      tell(get, 'Re-running the subagent…', 'جارٍ إعادة تشغيل الوكيل الفرعي…')
    } else if (answer?.error === 'NOT_FOUND') tell(get, 'Subagent not found', 'وكيل فرعي غير موجود')
    else tell(get, 'Retry failed', 'تعذّرت إعادة التشغيل')
  },

  async clearSubagents() {
    const { called } = await bridgeProbe('subagentsClear')
    if (called) set(NO_SUBAGENTS)
    return called
  },

  openSubagentDetail(id) {
    if (!id) return
    set({ subagentDetailId: id })
    const record = get().subagents.find((one) => one.id === id)
    // Steps that are there already are kept. Otherwise the record gives one starting step; an
    // unknown id still opens, without any.
    if (!record || get().subagentSteps[id]?.length) return
    const { startedAt: at, done, total } = record
    set((s) => ({ subagentSteps: { ...s.subagentSteps, [id]: [{ at, done, total }] } }))
  },

  closeSubagentDetail: () => set({ subagentDetailId: null }),
})

async function readLedger(workspace: string): Promise<SubagentRecord[]> {
  const answer: unknown = await ask('subagentsList', workspace)
  if (!Array.isArray(answer)) throw new Error('The ledger of subagents answers no list.')
  // Steps, calls and the open detail are all looked up by id, so an entry without one could not be
  // reached.
  return answer.filter((one) => isRecord(one) && Boolean(one.id))
}

/** The dashboard after an event of the ledger. */
export function foldSubagentEvent(state: AppState, event: SubagentEvent): Partial<AppState> {
  const { type, record } = event
  if (type === 'cleared') return NO_SUBAGENTS
  if (type === 'toolcall') {
    const { id, call = event.toolCall } = event
    if (!id) return {}
    const fresh = call ? [call] : []
    return {
      subagentToolCalls: {
        ...state.subagentToolCalls,
        [id]: mergeToolCalls(state.subagentToolCalls[id], fresh),
      },
      subagents: state.subagents.map((one) =>
        one.id === id ? { ...one, toolCalls: mergeToolCalls(one.toolCalls, fresh) } : one,
      ),
    }
  }
  if (!record) return {}
  const { id, startedAt: at, total, toolCalls } = record
  const isKnown = state.subagents.some((one) => one.id === id)
  const subagents = isKnown
    ? // In its place: several that started at once must not change places with every step.
      state.subagents.map((one) => (one.id === id ? record : one))
    : [record, ...state.subagents]
  // Both branches above made a new array, so sorting in place leaves the old state alone. The sort
  // is stable: equal start times keep their order.
  subagents.sort((a, b) => b.startedAt - a.startedAt)
  // A retry starts the history over, with no calls and one step: a total of 4 begins at 0 of 4.
  if (type === 'retried')
    return {
      subagents,
      subagentSteps: { ...state.subagentSteps, [id]: [{ at, done: 0, total }] },
      subagentToolCalls: { ...state.subagentToolCalls, [id]: [] },
    }
  if (!toolCalls) return { subagents }
  const calls = mergeToolCalls(state.subagentToolCalls[id], toolCalls)
  return { subagents, subagentToolCalls: { ...state.subagentToolCalls, [id]: calls } }
}

const KEPT_CALLS = 120
const keyOf = ({ toolCallId, name, at }: SubagentToolCall) =>
  toolCallId ? `id:${toolCallId}` : `${name}:${at}`

/** The newest calls. One that is known already takes the new members in its place. */
export function mergeToolCalls(
  known: readonly SubagentToolCall[] | undefined,
  fresh: readonly SubagentToolCall[],
): SubagentToolCall[] {
  // A Map keeps the place of a key that is set again: known a, b and fresh a, c give a, b, c.
  // Fresh calls without a name are skipped. Of 121 calls the first falls out.
  const calls = new Map((known ?? []).map((call) => [keyOf(call), call]))
  for (const call of fresh) if (call.name) calls.set(keyOf(call), { ...calls.get(keyOf(call)), ...call })
  return [...calls.values()].slice(-KEPT_CALLS)
}
