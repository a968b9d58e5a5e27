/** What one proven change has cost. */
export interface ProvenCostEntry {
  at: number
  provider: string
  model: string
  costUsd: number
  durationMs: number
}

export interface ProvenCostRow {
  /** "<provider>/<model>" */
  key: string
  provenChanges: number
  totalUsd: number
  perProvenUsd: number
}

/** What a proven change costs with each model, the cheapest first. */
export function costPerProvenChange(entries: readonly ProvenCostEntry[]): ProvenCostRow[] {
  const rows = new Map<string, ProvenCostRow>()
  for (const { provider, model, costUsd } of entries) {
    const key = `${provider}/${model}`
    const row = rows.get(key) ?? { key, provenChanges: 0, totalUsd: 0, perProvenUsd: 0 }
    row.provenChanges += 1
    row.totalUsd += Number.isFinite(costUsd) ? Math.max(0, costUsd) : 0
    row.perProvenUsd = row.totalUsd / row.provenChanges
    rows.set(key, row)
  }
  return [...rows.values()].sort((a, b) => a.perProvenUsd - b.perProvenUsd)
}
