/*
 * Draws the configured servers as cards, with the quarantine switch, a load error, the totals and
 * the parent's children around them. The open form belongs to the parent: one without an id is
 * drawn in a panel at the top, one with an id inside the card of the server with that id. Saving
 * closes the form and then asks for all server data again. The expanded card is remembered here by
 * its server's id, so at most one is open at a time.
 */
import { Plus, ShieldCheck } from 'lucide-react'
import { type ReactNode, useDeferredValue, useState } from 'react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { formFromConfig, type McpServerForm } from '../../../lib/mcp/form.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { McpIcon } from '../../icons/index.tsx'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import type { Totals } from './card.ts'
import { ServerCard } from './ServerCard.tsx'
import { ServerForm } from './ServerForm.tsx'
import type { Servers } from './useServers.ts'

/**
 * Twelve servers give five cards at the first render, from slice(0, 5), and all twelve in the
 * deferred render, from slice(0, Infinity).
 */
const FIRST_CARDS = 5

interface ServersTabProps {
  all: Servers
  totals: Totals
  /** The one form that is open. */
  form: McpServerForm | null
  onForm: (form: McpServerForm | null) => void
  onAdd: () => void
  /** What could be added with one click. */
  children: ReactNode
}

/** The servers that the user has. */
export function ServersTab({ all, totals, form, onForm, onAdd, children }: ServersTabProps) {
  const t = useT()
  const digits = useNumerals()
  const [expanded, setExpanded] = useState<string | null>(null)
  // An empty list alone doesn't bring up the empty state. isKnown must hold too, so a list that is
  // still unknown is not announced as empty.
  const { servers, decisions, error, isKnown } = all
  // A card holds much. Those that fill the page come with it, the others a moment later.
  const drawn = useDeferredValue(Number.POSITIVE_INFINITY, FIRST_CARDS)

  // The key changes with the form that is opened, so switching from one server to another mounts a
  // new editor with its own initial values rather than reusing the state of the last one.
  const editor = form && (
    <ServerForm
      key={[form.id, form.fromPreset, form.name].join()}
      initial={form}
      onSaved={() => {
        onForm(null)
        all.askAll()
      }}
      onCancel={() => onForm(null)}
    />
  )
  return (
    <div className="mcp-tab">
      {form && !form.id && <div className="panel">{editor}</div>}
      <AutoQuarantine decisions={decisions} />
      {error !== null && <LoadFailure error={error} onRefresh={all.askAll} />}
      {servers.length > 0 && (
        <p className="hint">{t('mcp.total', null, { n: digits(totals.tools), s: digits(totals.servers) })}</p>
      )}
      <ul className="mcp-cards">
        {servers.slice(0, drawn).map((of) => (
          <ServerCard
            key={of.server.id}
            of={of}
            decisions={decisions}
            isExpanded={expanded === of.server.id}
            onExpand={() => setExpanded((last) => (last === of.server.id ? null : of.server.id))}
            onAnswer={all.keep}
            onChange={all.readHealth}
            onEdit={() => onForm(formFromConfig(of.server))}
          >
            {form?.id === of.server.id && editor}
          </ServerCard>
        ))}
      </ul>
      {servers.length === 0 && isKnown && (
        <EmptyState icon={<McpIcon size={26} />} sub={t('mcp.empty')}>
          <Button onClick={onAdd}>
            <Plus size={14} aria-hidden />
            {t('mcp.add')}
          </Button>
        </EmptyState>
      )}
      {children}
    </div>
  )
}

function AutoQuarantine({ decisions: { data, reload } }: Pick<Servers, 'decisions'>) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  // Reloads after success and failure alike, because the switch shows the loaded setting and not
  // the click. After a refused call it goes by the loaded value again.
  async function turn(autoQuarantine: boolean) {
    if (!(await bridgeCall('mcpV2SettingsSet', { autoQuarantine }))) notify(t('mcp.autoQuarantineFailed'))
    reload()
  }
  // Without data the switch is off and disabled, so nobody can turn a setting whose present value
  // is unknown.
  return (
    <div className="mcp-guard">
      <ShieldCheck size={15} aria-hidden />
      <span>{t('mcp.autoQuarantine')}</span>
      <Switch
        label={t('mcp.autoQuarantine')}
        checked={data?.autoQuarantine === true}
        disabled={!data}
        onChange={(on) => void turn(on)}
      />
    </div>
  )
}
