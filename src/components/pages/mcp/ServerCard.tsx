/*
 * Shows one server as a card: its head with state and switch, how it is launched, its counts, its
 * faults and the actions on it. serverFacts boils the sources down to one set of facts, which the
 * parts of the card share, so that they agree with each other. The card itself connects and
 * releases from quarantine, then tells the page through callbacks, which passes new sources down.
 * Capabilities appear when the card is expanded, and the edit form comes in as children.
 */
import { ChevronDown, MessageSquareText, Package, Server, ShieldAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { McpDecisions, McpServerStatus } from '../../../../shared/mcp.ts'
import type { Loaded } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { formatDay, formatTimeOfDay } from '../../../lib/format/timeOfDay.ts'
import { serverCommandSummary } from '../../../lib/mcp/form.ts'
import { catalogLogoFor } from '../../../lib/mcp/logos.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCallOr } from '../../../store/bridge.ts'
import { changeMcpServer } from '../../../store/settings/mcpServers.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { CardActions } from './CardActions.tsx'
import { type ServerFacts, type ServerSources, type ServerState, serverFacts } from './card.ts'
import { Fault } from './Fault.tsx'
import { HealthDot } from './HealthDot.tsx'
import { AccessLists } from './inspect/AccessLists.tsx'
import { CapabilitySection } from './inspect/CapabilitySection.tsx'
import { ServerLogo } from './ServerLogo.tsx'
import { restartingText, UNAVAILABLE } from './texts.ts'

interface ServerCardProps {
  of: ServerSources
  /**
   * Passed on to the capability section, and loaded again after a release from quarantine.
   */
  decisions: Loaded<McpDecisions>
  isExpanded: boolean
  onExpand: () => void
  /**
   * Takes the status that a connect returned, so the page can use it without asking again.
   */
  onAnswer: (status: McpServerStatus) => void
  /** Something has become of the server: how it does is to be read anew. */
  onChange: () => void
  onEdit: () => void
  /** The form, while it edits this server. */
  children: ReactNode
}

/** One server: how it does, what it offers and what the agent may use of it. */
export function ServerCard({ of, decisions, children, ...page }: ServerCardProps) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  const [isConnecting, setConnecting] = useState(false)
  const { server, health } = of
  const known = serverFacts(of)
  // While a connect is under way, its state covers the known one and the mark for a lost server is
  // held back. The other facts, such as counts and quarantine, stay as they were.
  const facts: ServerFacts = isConnecting ? { ...known, state: 'connecting', isLost: false } : known

  async function connect() {
    setConnecting(true)
    try {
      // The answer is handed up before the finally block ends the connecting state, so the card
      // does not fall back to the old state in between.
      page.onAnswer(await ask('mcpConnect', server.id))
    } catch (error) {
      notify(errorTextOf(error) || String(error))
    } finally {
      setConnecting(false)
    }
  }
  async function release() {
    // Given to bridgeCallOr as the reply to fall back on. It has the shape of a refusal, so it
    // takes the same way as a real one and brings its own text.
    const missing = { ok: false, error: UNAVAILABLE.release } as const
    const reply = await bridgeCallOr('mcpQuarantineSet', missing, server.id, false)
    notify(reply.ok ? t('mcp.released') : reply.error || t('mcp.releaseFailed'))
    // After a refusal the quarantine still stands, so there is nothing to read anew.
    if (!reply.ok) return
    // Decisions and health are loaded separately, so each has to be told.
    decisions.reload()
    page.onChange()
  }

  return (
    <li
      aria-label={server.name}
      className={classes('panel mcp-card', !facts.isEnabled && 'is-off', facts.isQuarantined && 'is-held')}
    >
      <Head of={of} facts={facts} isExpanded={page.isExpanded} onExpand={page.onExpand} />
      <Launch of={of} />
      <Counts of={of} facts={facts} />
      {facts.isQuarantined && (
        <p className="banner is-warn">
          <span>{t('mcp.quarantined')}</span>
          <Button variant="ghost" onClick={() => void release()}>
            {t('mcp.release')}
          </Button>
        </p>
      )}
      <Fault text={facts.error} />
      {health?.status === 'starting' && health.restarts > 0 && <Restarting health={health} />}
      <AccessLists server={server} />
      <CardActions
        server={server}
        isEnabled={facts.isEnabled}
        isConnecting={isConnecting}
        onConnect={() => void connect()}
        onChecked={page.onChange}
        onEdit={page.onEdit}
      />
      {page.isExpanded && <CapabilitySection {...of} facts={facts} decisions={decisions} />}
      {children && <div className="mcp-edit">{children}</div>}
    </li>
  )
}

/**
 * States that are not listed get the default tone.
 */
const STATE_TONES: Partial<Record<ServerState, 'ok' | 'warn' | 'bad'>> = {
  connected: 'ok',
  connecting: 'warn',
  error: 'bad',
}

/**
 * Takes its props from those of the card, so the two cannot drift apart.
 */
interface HeadProps extends Pick<ServerCardProps, 'of' | 'isExpanded' | 'onExpand'> {
  facts: ServerFacts
}

function Head({ of: { server, health }, facts, isExpanded, onExpand }: HeadProps) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  // The same tip stands on the state stamp here and on the last connection in Counts.
  const tip = useHealthTip(facts, health?.lastError)
  const logo = catalogLogoFor(server)
  // The button names what is missing: an unreachable server has nothing to unfold and asks to be
  // connected. It is disabled then, unless the card is already open, so that a card whose server
  // drops out can still be folded.
  const unfold = t(facts.isReachable ? 'mcp.health' : 'mcp.connect')
  // The switch shows facts.isEnabled and keeps no state here, so after a failed change it still
  // shows what is stored, and the reason comes as a notice.
  const turn = (enabled: boolean) =>
    changeMcpServer(server.id, { enabled }).catch((error) => notify(errorTextOf(error) || String(error)))
  return (
    <header>
      <IconButton
        aria-label={unfold}
        title={unfold}
        aria-expanded={isExpanded}
        disabled={!facts.isReachable && !isExpanded}
        onClick={onExpand}
      >
        <ChevronDown size={15} className={classes('mcp-unfold', isExpanded && 'is-open')} aria-hidden />
      </IconButton>
      <HealthDot health={health} />
      {logo ? <ServerLogo path={logo} /> : <Server size={16} aria-hidden />}
      <h3 title={server.name}>
        <bdi>{server.name}</bdi>
      </h3>
      <Stamp tone={STATE_TONES[facts.state] ?? 'default'} title={tip}>
        {facts.state === 'connecting' && <i className="dot dot-live" />}
        {t(`mcp.state.${facts.state}`)}
      </Stamp>
      {(facts.isQuarantined || facts.isLost) && (
        <Stamp tone="bad" title={health?.lastError || t('mcp.healthQuarantine')}>
          <ShieldAlert size={10} aria-hidden />
          {t(facts.isQuarantined ? 'mcp.hstatus.quarantined' : 'mcp.hstatus.down')}
        </Stamp>
      )}
      <Switch label={server.name} checked={facts.isEnabled} onChange={(enabled) => void turn(enabled)} />
    </header>
  )
}

/** How it is reached. */
function Launch({ of: { server } }: Pick<ServerCardProps, 'of'>) {
  // Shown both as text and as tooltip, since a long command may be cut off; a dash stands where
  // there is nothing to sum up.
  const line = serverCommandSummary(server) || '—'
  return (
    <p className="mcp-launch" dir="ltr">
      <span className="tag">{server.transport ?? 'stdio'}</span>
      <code title={line}>{line}</code>
    </p>
  )
}

/**
 * The health tip is a hook called within the markup, so its span must not become conditional:
 * React needs the same hooks in the same order at each render.
 */
function Counts({ of: { health }, facts }: Pick<HeadProps, 'of' | 'facts'>) {
  const t = useT()
  const digits = useNumerals()
  const when = useWhen(facts.checkedAt)
  // Counts that are not known yet show a dash, while a real zero shows as 0. An unknown latency is
  // left out altogether.
  const { tools, resources, prompts, latencyMs, healthKey } = facts
  return (
    <p className="mcp-counts">
      <span>{t('mcp.tools', null, { n: digits(tools ?? '—') })}</span>
      <span title={t('mcp.resources')}>
        <Package size={12} aria-label={t('mcp.resources')} />
        {digits(resources ?? '—')}
      </span>
      <span title={t('mcp.prompts')}>
        <MessageSquareText size={12} aria-label={t('mcp.prompts')} />
        {digits(prompts ?? '—')}
      </span>
      <span title={useHealthTip(facts, health?.lastError)}>
        {t('mcp.lastConn', null, { status: t(healthKey), when: when || '—' })}
      </span>
      {latencyMs !== undefined && <span>{t('mcp.latency', null, { ms: digits(latencyMs) })}</span>}
    </p>
  )
}

/**
 * Expects a server that is starting and has at least one restart behind it; the card checks both
 * before it renders this.
 */
function Restarting({ health }: { health: NonNullable<ServerSources['health']> }) {
  const text = useText()
  return (
    <p className="mcp-fault is-warn" title={health.lastError}>
      {text(restartingText(health.restarts))}
    </p>
  )
}

/**
 * Builds up to three parts: the status, then ' · ' with the time of the last check, then the last
 * error on a line of its own. A server not checked yet, and without an error, gives the status
 * alone.
 */
function useHealthTip({ healthKey, checkedAt }: ServerFacts, lastError?: string): string {
  const t = useT()
  const when = useWhen(checkedAt)
  return `${t(healthKey)}${when && ` · ${when}`}${lastError ? `\n${lastError}` : ''}`
}

/** A day and a time; nothing for what has not been yet. */
function useWhen(time: number): string {
  const language = useAppStore((s) => s.settings.language)
  // A time of 0 means that it has not happened. The empty result is falsy, which lets callers drop
  // the separator or put a dash.
  return time > 0 ? `${formatDay(time, language)} ${formatTimeOfDay(time, language)}` : ''
}
