import './texts.ts'
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { emptyServerForm, type McpServerForm } from '../../../lib/mcp/form.ts'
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
  const totals = totalsOf(all.servers.map(serverFacts))

  function openForm(next: McpServerForm | null) {
    setForm(next)
    if (next) setTab('servers')
  }
  const add = () => openForm(emptyServerForm())
  const adding = { onForm: openForm, onAdded: all.askAll }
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
              {value === 'servers' && totals.servers > 0 && <small>{digits(totals.servers)}</small>}
            </>
          ),
        }))}
      />
      {/* It stays while another tab shows: a form that is half filled in, and a test that runs. */}
      <div hidden={tab !== 'servers'}>
        <TabPanel id="mcp" value="servers">
          <ServersTab all={all} totals={totals} form={form} onForm={openForm} onAdd={add}>
            <Presets presets={all.presets} onForm={openForm} />
          </ServersTab>
        </TabPanel>
      </div>
      {tab !== 'servers' && (
        <TabPanel id="mcp" value={tab}>
          {tab === 'catalog' && <CatalogTab {...adding} />}
          {tab === 'registry' && <RegistryTab {...adding} />}
          {tab === 'activity' && <ActivityTab />}
        </TabPanel>
      )}
    </div>
  )
}
