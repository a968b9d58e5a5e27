import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { platform } from '../../../platform/index.ts'
import { writeAtomic } from '../../../services/files/atomicWrite.ts'
import { jsonStore, jsonText } from '../../../services/files/jsonStore.ts'

type Counts = Record<string, number>

const path = (): string => join(platform().paths.userData(), 'mcp-stats.json')
const file = jsonStore<Counts>(path, parseCounts, () => ({}))

function parseCounts(raw: unknown): Counts | null {
  if (!isRecord(raw)) return null
  const count = (value: unknown) =>
    typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.floor(value) : 0
  return Object.fromEntries(Object.entries(raw).map(([serverId, value]) => [serverId, count(value)]))
}

let counts: Counts | undefined

/** How many calls a server has ever answered. */
export function serverCalls(serverId: string): number {
  counts ??= file.read()
  return counts[serverId] ?? 0
}

/** Counts a call that a server has answered. A count that can't be written goes along with the next one. */
export async function recordToolCall(serverId: string): Promise<void> {
  const calls = serverCalls(serverId) + 1
  counts = { ...counts, [serverId]: calls }
  await writeAtomic(path(), jsonText(counts)).catch(() => {})
}
