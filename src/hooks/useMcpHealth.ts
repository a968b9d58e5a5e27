import { useEffect } from 'react'
import type { McpHealthSnapshot } from '../../shared/mcp.ts'
import { ask, bridgeSubscribe } from '../store/bridge.ts'
import type { Loaded } from './useLoad.ts'
import { usePoll } from './usePoll.ts'

const EVERY_MS = 60_000

/** How the MCP servers do, at once when one of them tells. Asking starts none of them and waits for none. */
export function useMcpHealth(): Loaded<McpHealthSnapshot[]> {
  const loaded = usePoll(() => ask('mcpHealthGet'), EVERY_MS)
  const { reload } = loaded
  useEffect(() => bridgeSubscribe('onMcpHealth', reload), [reload])
  return loaded
}
