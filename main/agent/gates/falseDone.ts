import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'

export type ProofVerdict = 'proven' | 'partial' | 'failed' | 'unproven'

/** How a run spoke of its work, and what the checks made of it. */
export interface FalseDoneEntry {
  runId: string
  at: number
  claimedSuccess: boolean
  gateVerdict: ProofVerdict
  /** The run claimed success and the checks overruled it. */
  falseDone: boolean
}

export interface FalseDoneStats {
  claimed: number
  falseDone: number
  rate: number
  /** Oldest first. */
  recent: FalseDoneEntry[]
}

const MAX_ENTRIES = 500
const OVERRULED: readonly ProofVerdict[] = ['failed', 'unproven']

const store = jsonStore(
  () => join(platform().paths.userData(), 'metrics', 'false-done.json'),
  (raw) => (Array.isArray(raw) ? raw.filter(isEntry).map(clean).slice(-MAX_ENTRIES) : null),
  (): FalseDoneEntry[] => [],
)

/** Adds a run that did real work. On disk when this returns: the program may end right after. */
export function recordFalseDone(entry: Omit<FalseDoneEntry, 'falseDone'>): void {
  const { runId, at, claimedSuccess, gateVerdict } = entry
  const falseDone = claimedSuccess && OVERRULED.includes(gateVerdict)
  store.change((entries) =>
    [...entries, { runId, at, claimedSuccess, gateVerdict, falseDone }].slice(-MAX_ENTRIES),
  )
}

export function falseDoneStats(): FalseDoneStats {
  const entries = store.read()
  const claimed = entries.filter((entry) => entry.claimedSuccess)
  const falseDone = claimed.filter((entry) => entry.falseDone).length
  return {
    claimed: claimed.length,
    falseDone,
    rate: claimed.length > 0 ? falseDone / claimed.length : 0,
    recent: entries.slice(-10),
  }
}

const isEntry = (value: unknown): value is Partial<FalseDoneEntry> & { claimedSuccess: boolean } =>
  isRecord(value) && typeof value.claimedSuccess === 'boolean'

function clean(entry: Partial<FalseDoneEntry> & { claimedSuccess: boolean }): FalseDoneEntry {
  const { runId = '', at = 0, claimedSuccess, gateVerdict = 'unproven', falseDone = false } = entry
  return { runId, at, claimedSuccess, gateVerdict, falseDone }
}
