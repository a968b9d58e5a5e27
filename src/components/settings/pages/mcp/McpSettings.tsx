/*
 * Sums up the MCP servers on one card: figures, a chip for each server, the ones held back, the
 * switch for automatic quarantine and the import from other agents. McpSettings calls useServers
 * once and hands the result down, so all parts show the same data. The switch and the release of a
 * server write through the bridge and then ask for fresh data, so the card follows what is stored
 * and not what was clicked.
 */
import { Download, Plug, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { isolated } from '../../../../i18n/translator.ts'
import { catalogLogoFor } from '../../../../lib/mcp/logos.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCall } from '../../../../store/bridge.ts'
import { LoadFailure } from '../../../pages/kit/ItemList.tsx'
import { type ServerSources, serverFacts, totalsOf } from '../../../pages/mcp/card.ts'
import { ServerLogo } from '../../../pages/mcp/ServerLogo.tsx'
import { type Servers, useServers } from '../../../pages/mcp/useServers.ts'
import { Button } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { Figures } from '../../kit/Figures.tsx'
import { Row, SettingCard } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { ImportServers, useOtherAgents } from './ImportServers.tsx'

/** How the MCP servers do, which of them are held back, and those that other agents on this machine have. */
export function McpSettings() {
  const t = useT()
  const digits = useNumerals()
  const all = useServers()
  // Kept here and not in ImportServers, which is unmounted when the list is closed; the result of
  // the scan would be lost with it.
  const others = useOtherAgents()
  const [isImporting, setImporting] = useState(false)
  const { servers, decisions, error, isAsking, isKnown } = all
  // Added up anew on each render. The connected servers and the tools still show a dash until
  // isKnown, since a 0 would pass for a real answer.
  const totals = totalsOf(servers.map(serverFacts))
  const openPanel = () => {
    // Taken from the store at the click, so the page does not subscribe to anything for these two
    // actions.
    const { setSettings, openView } = useAppStore.getState()
    setSettings(false)
    openView('mcp')
  }
  const turnImport = () => {
    // Only opening scans. Opening the list again costs nothing, as scan returns at once when it
    // has a result; after a failure it tries again.
    if (!isImporting) others.scan()
    setImporting(!isImporting)
  }
  return (
    <SettingsSection id="mcp">
      <SettingCard>
        <Figures
          of={[
            { label: 'settings.mcp.configured', value: digits(totals.servers) },
            { label: 'settings.mcp.connected', value: isKnown ? digits(totals.connected) : '—' },
            { label: 'settings.mcp.totalTools', value: isKnown ? digits(totals.tools) : '—' },
          ]}
        />
        {error !== null && <LoadFailure error={error} onRefresh={all.askAll} />}
        {servers.length > 0 && (
          <ul className="mcp-chips">
            {servers.map((server) => (
              <ServerChip key={server.server.id} of={server} />
            ))}
          </ul>
        )}
        <HeldBack all={all} />
        <AutoQuarantine decisions={decisions} />
        {servers.length === 0 && isKnown && <SettingNote>{t('settings.mcp.noServers')}</SettingNote>}
        <div className="set-actions">
          <Button variant="primary" onClick={openPanel}>
            <Plug size={14} aria-hidden />
            {t('settings.mcp.open')}
          </Button>
          <Button disabled={isAsking} onClick={all.askAll}>
            {isAsking ? <Spinner /> : <RefreshCw size={14} aria-hidden />}
            {t('settings.mcp.refresh')}
          </Button>
          <Button disabled={others.isScanning} aria-expanded={isImporting} onClick={turnImport}>
            {others.isScanning ? <Spinner /> : <Download size={14} aria-hidden />}
            {t('settings.mcp.importRivals')}
          </Button>
        </div>
        {isImporting && <ImportServers of={others} onAdded={all.askAll} />}
      </SettingCard>
      <SettingNote>{t('settings.mcp.note')}</SettingNote>
    </SettingsSection>
  )
}

/**
 * The switch has no state of its own: it shows the value last read, and is off and disabled until
 * there is one.
 */
function AutoQuarantine({ decisions: { data, reload } }: Pick<Servers, 'decisions'>) {
  const t = useT()
  const turn = async (autoQuarantine: boolean) => {
    // A falsy answer counts as a failure and is told to the user.
    if (!(await bridgeCall('mcpV2SettingsSet', { autoQuarantine })))
      useAppStore.getState().notify(t('mcp.autoQuarantineFailed'))
    // Runs after a failure too, so that the switch goes by what is really set.
    reload()
  }
  return (
    <Row k="mcp.autoQuarantine">
      {(label) => (
        <Switch label={label} checked={data?.autoQuarantine === true} disabled={!data} onChange={turn} />
      )}
    </Row>
  )
}

/** One server: its mark, how it does, and how fast it answers. */
function ServerChip({ of }: { of: ServerSources }) {
  const t = useT()
  const digits = useNumerals()
  const { server, health } = of
  const facts = serverFacts(of)
  const logo = catalogLogoFor(server)
  // The status from the health check comes first; without one the chip falls back to the state
  // among the facts.
  const state = health?.status ?? facts.state
  // The test is for undefined and not for a falsy value, so a latency of 0 still appears, as " · 0
  // ms".
  const latency = facts.latencyMs === undefined ? '' : ` · ${digits(facts.latencyMs)} ms`
  // The first match wins: a server in quarantine is 'warn' even if it can be reached, and an error
  // turns the chip 'bad' only when the server is not reachable.
  const tone = facts.isQuarantined
    ? 'warn'
    : facts.isReachable
      ? 'ok'
      : facts.state === 'error' || state === 'down'
        ? 'bad'
        : 'default'
  const error = health?.lastError ?? facts.error
  // Quarantine goes first here as well. After it an error is shown with the state, such as "down ·
  // timeout", and without an error the latency follows instead, such as "up · 35 ms".
  const tip = facts.isQuarantined
    ? t('settings.mcp.quarantineTip')
    : error
      ? `${state} · ${error}`
      : `${state}${latency}`
  return (
    <li>
      <Stamp tone={tone} title={tip}>
        {logo && <ServerLogo path={logo} size={12} />}
        <i className={`mcp-dot is-${facts.isQuarantined ? 'quarantined' : state}`} aria-hidden />
        <bdi>{server.name || server.id}</bdi>
        <span dir="ltr">
          {facts.isQuarantined ? t('settings.mcp.quarantinedShort') : state}
          {state === 'up' && !facts.isQuarantined && latency}
        </span>
      </Stamp>
    </li>
  )
}

/** The servers that the scan of their tools holds back, until the user lets them go. */
function HeldBack({ all }: { all: Servers }) {
  // Draws one alert for each id in the quarantine list, and nothing as long as the decisions have
  // not arrived.
  const t = useT()
  const { servers, decisions } = all
  const release = async (id: string) => {
    const answer = await bridgeCall('mcpQuarantineSet', id, false)
    // A missing answer is treated like a refusal, which is why answer is read with a question
    // mark.
    if (!answer?.ok) useAppStore.getState().notify(t('mcp.releaseFailed'))
    // Both are read again whatever the answer was: the decisions hold the list drawn here, so a
    // released server leaves it only after this reload.
    decisions.reload()
    all.readHealth()
  }
  return (decisions.data?.quarantined ?? []).map((id) => {
    // An id may have no matching server, or one with an empty name; the id itself is shown then.
    const name = servers.find(({ server }) => server.id === id)?.server.name || id
    return (
      <div key={id} className="mcp-held" role="alert">
        <span>{t('settings.mcp.quarantinedServer', null, { name: isolated(name) })}</span>
        <Button onClick={() => void release(id)}>{t('mcp.release')}</Button>
      </div>
    )
  })
}
