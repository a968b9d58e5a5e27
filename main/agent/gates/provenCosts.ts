/*
 * Keeps a capped log of what proven changes cost, as JSON under the user data folder, and sums
 * such entries up per model. Recording appends one entry and lets the oldest fall out beyond the
 * cap. What is read back from disk goes through a shape check and the same cap, so a single
 * malformed entry is dropped without losing its neighbours. The summary works on the entries
 * handed to it and does not touch the store.
 */
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { ProvenCostRow } from '../../../shared/bridge/models.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'

/** What one proven change has cost. */
export interface ProvenCostEntry {
  at: number
  provider: string
  model: string
  costUsd: number
  durationMs: number
}

const MAX_ENTRIES = 500

const store = jsonStore(
  () => join(platform().paths.userData(), 'costs', 'proven.json'),
  (raw) => (Array.isArray(raw) ? raw.filter(isEntry).slice(-MAX_ENTRIES) : null),
  (): ProvenCostEntry[] => [],
)

/** Oldest first. */
export const provenCosts = (): ProvenCostEntry[] => store.read()

export function recordProvenCost(entry: ProvenCostEntry): void {
  store.change((entries) => [...entries, entry].slice(-MAX_ENTRIES))
}

const isEntry = (value: unknown): value is ProvenCostEntry =>
  isRecord(value) &&
  [value.provider, value.model].every((name) => typeof name === 'string') &&
  [value.at, value.costUsd, value.durationMs].every((number) => typeof number === 'number')

/** What a proven change costs with each model, the cheapest first. */
export function costPerProvenChange(entries: readonly ProvenCostEntry[]): ProvenCostRow[] {
  const rows = new Map<string, ProvenCostRow>()
  for (const { provider, model, costUsd } of entries) {
    const key = `${provider}/${model}`
    const row = rows.get(key) ?? { key, provenChanges: 0, totalUsd: 0, perProvenUsd: 0 }
    row.provenChanges += 1
    // A negative, NaN or infinite cost adds nothing, yet its change still counts: costs of 0.30
    // and NaN give 0.15 per change.
    row.totalUsd += Number.isFinite(costUsd) ? Math.max(0, costUsd) : 0
    row.perProvenUsd = row.totalUsd / row.provenChanges
    rows.set(key, row)
  }
  return [...rows.values()].sort((a, b) => a.perProvenUsd - b.perProvenUsd)
}
