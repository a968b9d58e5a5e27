/*
 * Lays out the page for MCP servers: header, connection plate and four tabs. It owns the open tab
 * and the open form, so that the catalog, the registry and the presets can all hand a form to the
 * servers tab. The list of servers comes from useServers, and its facts are summed up for both the
 * plate and the tab count. Three tabs stay mounted while hidden; the activity tab is mounted on
 * demand, with its call log held here.
 */
import './texts.ts'
import { Plus, RefreshCw } from 'lucide-react'
import { Activity, useState } from 'react'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { emptyServerForm, type McpServerForm } from '../../../lib/mcp/form.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { TabList, TabPanel } from '../kit/TabList.tsx'
import { ActivityTab } from './add/ActivityTab.tsx'
import { CatalogTab } from './add/CatalogTab.tsx'
import { Presets } from './add/Presets.tsx'
import { RegistryTab } from './add/RegistryTab.tsx'
import { ConnectionPlate } from './ConnectionPlate.tsx'
import { serverFacts, totalsOf } from './card.ts'
import { ServersTab } from './ServersTab.tsx'
import { EYEBROW } from './texts.ts'
import { useServers } from './useServers.ts'

/**
 * The order of the tabs on the page. Each name is also the end of a text key, mcp.tab.*, so a new
 * tab needs its text as well.
 */
const TABS = ['servers', 'catalog', 'registry', 'activity'] as const
type Tab = (typeof TABS)[number]

/** Whom the agent talks to beyond this machine's own tools, and what they may do. */
export function MCPPanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const all = useServers()
  const [tab, setTab] = useState<Tab>('servers')
  const [form, setForm] = useState<McpServerForm | null>(null)
  // The dependency is whether the activity tab is open, so moving between the other tabs does not
  // change it.
  const calls = useLoad(() => ask('mcpCallLog'), [tab === 'activity'])
  const totals = totalsOf(all.servers.map(serverFacts))
  // Catalog and registry have no number, and a count of zero is left out of the label too.
  const counts: Partial<Record<Tab, number>> = {
    servers: totals.servers,
    activity: calls.data?.length ?? 0,
  }

  function openForm(next: McpServerForm | null) {
    // Null closes the form and leaves the tab as it is. A form opened from the catalog or the
    // registry has to switch tabs, since ServersTab is the one that receives it.
    setForm(next)
    if (next) setTab('servers')
  }
  const add = () => openForm(emptyServerForm())
  // What the catalog and the registry share: either fill in a form for the user to finish, or
  // report that a server has been added.
  const adding = {
    onForm: openForm,
    // The new server is not put into the list by hand; asking all servers again brings it in.
    onAdded() {
      setTab('servers')
      all.askAll()
    },
  }
  return (
    <div className="page">
      <PanelHeader
        eyebrow={text(EYEBROW)}
        title={t('mcp.title')}
        description={t('mcp.desc')}
        actions={
          <>
            <IconButton aria-label={t('mcp.refresh')} title={t('mcp.refresh')} onClick={all.askAll}>
              <RefreshCw size={14} className={all.isAsking ? 'turning' : ''} aria-hidden />
            </IconButton>
            <Button variant="primary" onClick={add}>
              <Plus size={14} aria-hidden />
              {t('mcp.add')}
            </Button>
          </>
        }
      />
      <ConnectionPlate totals={totals} />
      <TabList
        id="mcp"
        label={t('mcp.title')}
        value={tab}
        onChange={setTab}
        tabs={TABS.map((value) => ({
          value,
          label: (
            <>
              {t(`mcp.tab.${value}`)}
              {counts[value] ? <small>{digits(counts[value])}</small> : null}
            </>
          ),
        }))}
      />
      <TabPanel id="mcp" value={tab}>
        {/* What is typed, tested and found is there again when the user comes back. */}
        <Activity mode={tab === 'servers' ? 'visible' : 'hidden'}>
          <ServersTab all={all} totals={totals} form={form} onForm={openForm} onAdd={add}>
            <Presets presets={all.presets} onForm={openForm} />
          </ServersTab>
        </Activity>
        <Activity mode={tab === 'catalog' ? 'visible' : 'hidden'}>
          <CatalogTab {...adding} />
        </Activity>
        <Activity mode={tab === 'registry' ? 'visible' : 'hidden'}>
          <RegistryTab {...adding} />
        </Activity>
        {tab === 'activity' && <ActivityTab calls={calls} />}
      </TabPanel>
    </div>
  )
}
