/*
 * Shows a row for each MCP server in the settings, with what the health query knows of it. The
 * settings decide which rows there are and in what order, so a health record without a configured
 * server is not shown. With no servers, a hint and a button to the settings take their place.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { useMcpHealth } from '../../../hooks/useMcpHealth.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Panel, type SectionHead } from './Panel.tsx'

/** How the configured MCP servers do. */
export function McpStatus(head: SectionHead) {
  const t = useT()
  const digits = useNumerals()
  const servers = useAppStore((s) => s.settings.mcpServers)
  const setSettings = useAppStore((s) => s.setSettings)
  const { data } = useMcpHealth()
  // The data is checked here, as its shape is not relied on: before a list has come there are no
  // records, and the lookup by `id` below needs entries that are records.
  const health = Array.isArray(data) ? data.filter(isRecord) : []
  return (
    <Panel {...head}>
      {servers.length === 0 && (
        <>
          <p className="hint">{t('wscc.mcpEmpty')}</p>
          <Button onClick={() => setSettings(true, 'mcp')}>{t('wscc.mcpAdd')}</Button>
        </>
      )}
      {servers.map((server) => {
        const known = health.find(({ id }) => id === server.id)
        // Without a reported status, a server is `disabled` if its settings say so, else
        // `starting`. The word is shown and also ends the class name of the dot.
        const status = String(known?.status || (server.enabled === false ? 'disabled' : 'starting'))
        // A count that is missing or not a number becomes 0, and then no tools are mentioned.
        const tools = Number(known?.toolCount) || 0
        const latency = known?.latencyMs
        return (
          <div key={server.id} className="ws-row" title={String(known?.lastError || server.id)}>
            <i className={`dot ws-server-${status}`} />
            <span dir="auto">{String(known?.name || server.name || server.id)}</span>
            <small dir="ltr">
              {status}
              {tools > 0 && ` · ${digits(tools)} tools`}
            </small>
            <small dir="ltr" title={t('wscc.latency')}>
              {typeof latency === 'number' ? `${digits(latency)}ms` : '—'}
            </small>
          </div>
        )
      })}
    </Panel>
  )
}
