import { useRef, useState } from 'react'
import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import {
  executeFlowRun,
  type FlowRunResult,
  type FlowRunStatus,
  type FlowStepInfo,
  flowRunGate,
} from './run.ts'

/** What this page knows of the runs of a flow. */
export interface FlowRuns {
  status: FlowRunStatus
  info: FlowStepInfo
  /** When the latest ones began. */
  starts: readonly number[]
}

const STARTS_KEPT = 12
/** The agent may work for hours. `Infinity` would end the waiting at once. */
const A_DAY = 86_400_000

const FAULTS: Record<Exclude<FlowRunResult['reason'], 'ok'>, string> = {
  'send-failed': 'misc.error',
  'no-turn': 'flows.run.noTurn',
  timeout: 'flows.run.timeout',
  'record-failed': 'flows.ranNotRecorded',
}

/** Starts flows, one at a time, and keeps what became of them while the page is open. */
export function useFlowRuns(reload: () => void) {
  const t = useT()
  const [runs, setRuns] = useState<Readonly<Record<string, FlowRuns>>>({})
  const [current, setCurrent] = useState<string | null>(null)
  // The state is only there after the next drawing, and a second click may be faster.
  const isBusy = useRef(false)

  const update = (id: string, change: (last: FlowRuns | undefined) => FlowRuns) =>
    setRuns((all) => ({ ...all, [id]: change(all[id]) }))

  async function run(flow: FlowRecord, replayed = false): Promise<void> {
    if (isBusy.current) return
    const { session, workspace, running, settings, notify } = useAppStore.getState()
    const gate = flowRunGate(flow, session !== null, workspace, running, settings.language === 'ar')
    if (!gate.ok) return notify(gate.reason ?? '')

    isBusy.current = true
    setCurrent(flow.id)
    const start = Date.now()
    update(flow.id, (last) => ({
      status: 'running',
      info: { queued: gate.queued },
      starts: [...(last?.starts ?? []), start].slice(-STARTS_KEPT),
    }))
    const { ok, reason, sent, recorded } = await executeFlowRun(flow, {
      ...CHAT,
      ws: gate.flowWs,
      timeoutMs: A_DAY,
    })
    // The count of its runs is the main half's.
    if (ok) reload()
    update(flow.id, (last) => ({
      starts: last?.starts ?? [],
      status: ok ? 'done' : 'error',
      info: {
        ...last?.info,
        sent,
        recorded,
        recordError: reason === 'record-failed',
        noTurn: reason === 'no-turn',
        timedOut: reason === 'timeout',
      },
    }))
    notify(t(reason !== 'ok' ? FAULTS[reason] : replayed ? 'flows.replay.done' : 'flows.ranToast'))
    setCurrent(null)
    isBusy.current = false
  }

  const forget = (id: string) => setRuns(({ [id]: _, ...others }) => others)

  return { runs, current, run, forget }
}

/** How a run reaches the conversation. */
const CHAT = {
  isRunning: () => useAppStore.getState().running,
  subscribe: (hear: (running: boolean) => void) => useAppStore.subscribe(({ running }) => hear(running)),
  record: async (id: string, ws?: string) => (await bridgeCall('flowsMarkRun', id, ws)) === true,
  async send(text: string) {
    const { running, sendMessage } = useAppStore.getState()
    // Refused by a working agent, it must not count when that one has finished.
    if (!(await sendMessage(text)) && running) throw new Error('The message was not queued.')
  },
}
