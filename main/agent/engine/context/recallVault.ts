import { createHash } from 'node:crypto'
import { dropOldest } from '../../../services/dropOldest.ts'
import { perSession } from '../../../services/perSession.ts'

/** What a tool answered, whole. The conversation holds less of it, and a handle by which the model gets the rest. */
export interface StashedResult {
  tool: string
  content: string
}

/** By handle, in the order of their last use. */
type Vault = Map<string, StashedResult>

const MAX_SESSIONS = 32
const MAX_RESULTS = 200

const vaults = perSession<Vault>()

/**
 * Keeps a result and returns its handle. Every run of a conversation brings its old results here again, and the handle
 * stays the same: with another one in its place, the provider would read all that follows anew.
 */
export function stashResult(sessionId: string, callId: string, result: StashedResult): string {
  const vault: Vault = vaults.get(sessionId) ?? new Map()
  vaults.set(sessionId, vault)
  dropOldest(vaults, MAX_SESSIONS)
  const digest = createHash('sha256').update(result.content).digest('hex').slice(0, 8)
  const handle = `res_${digest}_${callId.slice(-8)}`
  vault.delete(handle)
  vault.set(handle, result)
  dropOldest(vault, MAX_RESULTS)
  return handle
}

/** Null for a handle that is unknown or has made room for others. */
export function recallResult(sessionId: string, handle: string): StashedResult | null {
  const results = vaults.get(sessionId)
  const found = results?.get(handle)
  if (!results || !found) return null
  results.delete(handle)
  results.set(handle, found)
  return found
}
