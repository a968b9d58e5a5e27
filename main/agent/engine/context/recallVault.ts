import { dropOldest } from '../../../services/dropOldest.ts'
import { perSession } from '../../../services/perSession.ts'

/** What a tool answered, whole. The conversation holds less of it, and a handle by which the model gets the rest. */
export interface StashedResult {
  tool: string
  content: string
}

interface Vault {
  /** Ever, not now: a handle never names another result later. */
  stashed: number
  /** By handle, in the order of their last use. */
  results: Map<string, StashedResult>
}

const MAX_SESSIONS = 32
const MAX_RESULTS = 200

const vaults = perSession<Vault>()

/** Keeps a result and returns its handle. */
export function stashResult(sessionId: string, callId: string, result: StashedResult): string {
  const vault = vaults.get(sessionId) ?? { stashed: 0, results: new Map() }
  vaults.set(sessionId, vault)
  dropOldest(vaults, MAX_SESSIONS)
  vault.stashed++
  const handle = `res_${vault.stashed}_${callId.slice(-8) || Math.random().toString(36).slice(2, 8)}`
  vault.results.set(handle, result)
  dropOldest(vault.results, MAX_RESULTS)
  return handle
}

/** Null for a handle that is unknown or has made room for others. */
export function recallResult(sessionId: string, handle: string): StashedResult | null {
  const results = vaults.get(sessionId)?.results
  const found = results?.get(handle)
  if (!results || !found) return null
  results.delete(handle)
  results.set(handle, found)
  return found
}
