import { useState } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { McpDecisions, McpPreset, McpServerStatus } from '../../../../shared/mcp.ts'
import { type Loaded, useLoad } from '../../../hooks/useLoad.ts'
import { useMcpHealth } from '../../../hooks/useMcpHealth.ts'
import { useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import type { ServerSources } from './card.ts'
import { UNREADABLE } from './texts.ts'

export interface Servers {
  /** In the order of the settings, and there before any server has answered. */
  servers: readonly ServerSources[]
  /** What could be added. */
  presets: readonly McpPreset[]
  decisions: Loaded<McpDecisions>
  /** All servers are being asked. */
  isAsking: boolean
  /** Why something about them could not be read. */
  error: string | null
  /** Whether having no server is a fact, and not a failure to read them. */
  isKnown: boolean
  askAll(): void
  readHealth(): void
  /** What one server has answered by itself. */
  keep(status: McpServerStatus): void
}

/** The servers as the settings have them, with what each has said of itself and how it does. */
export function useServers(): Servers {
  const text = useText()
  const configs = useAppStore((s) => s.settings.mcpServers)
  const [statuses, setStatuses] = useState<Readonly<Record<string, McpServerStatus>>>({})
  const health = useMcpHealth()
  const decisions = useLoad(() => ask('mcpV2SettingsGet'), [])
  const list = useLoad(async () => {
    const answer = await ask('mcpServersGet')
    if (!isRecord(answer) || !Array.isArray(answer.servers)) throw new Error(text(UNREADABLE))
    setStatuses(Object.fromEntries(answer.servers.filter(isRecord).map((status) => [status.id, status])))
    return answer.presets ?? []
  }, [])

  const snapshots = Array.isArray(health.data) ? health.data.filter(isRecord) : []
  const heldBack = decisions.data?.quarantined ?? []
  return {
    servers: configs.map((server) => {
      const health = snapshots.find(({ id }) => id === server.id)
      return {
        server,
        status: statuses[server.id],
        // The switch is ahead of the next look at how the servers do.
        health: health && server.enabled !== true ? { ...health, status: 'disabled' } : health,
        isHeldBack: heldBack.includes(server.id),
      }
    }),
    presets: list.data ?? [],
    decisions,
    isAsking: list.loading,
    error: list.error ?? health.error ?? decisions.error,
    isKnown: list.data !== null && list.error === null,
    askAll() {
      list.reload()
      health.reload()
      decisions.reload()
    },
    readHealth: health.reload,
    keep: (status) => setStatuses((all) => ({ ...all, [status.id]: status })),
  }
}
