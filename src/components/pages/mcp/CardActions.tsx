/*
 * Draws the foot of a server card: connect, test, health check, edit and delete. Connecting and
 * editing are handed up to the card through callbacks, while testing, checking and removing call
 * the bridge or the store from here. A test keeps its outcome in useTest and shows it in place,
 * whereas the other failures become notices. Deleting takes two steps, with isLeaving holding the
 * open question.
 */
import { HeartPulse, Pencil, Plug, Trash2, X, Zap } from 'lucide-react'
import { useState } from 'react'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { useT } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeProbe } from '../../../store/bridge.ts'
import { removeMcpServer } from '../../../store/settings/mcpServers.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { Fault } from './Fault.tsx'

interface CardActionsProps {
  server: MCPServerConfig
  isEnabled: boolean
  isConnecting: boolean
  onConnect: () => void
  /**
   * Runs once the health check has been called, whatever it found, so that the owner can read the
   * health anew.
   */
  onChecked: () => void
  onEdit: () => void
}

/** What can be done with a server. */
export function CardActions({
  server,
  isEnabled,
  isConnecting,
  onConnect,
  onChecked,
  onEdit,
}: CardActionsProps) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  const { test, run } = useTest(server)
  const [isLeaving, setLeaving] = useState(false)

  async function check() {
    // The outcome of the check is not looked at here, just whether the call could be made at all.
    const { called } = await bridgeProbe('mcpHealthCheck', server.id)
    if (called) onChecked()
    else notify(t('mcp.healthCheckUnavailable'))
  }
  async function remove() {
    // The question closes before the removal starts, so its button cannot be pressed twice. If the
    // removal fails, the user learns of it through the notice.
    setLeaving(false)
    await removeMcpServer(server.id).catch((error) => notify(errorTextOf(error) || String(error)))
  }
  const others = [
    { name: t('mcp.healthCheckNow'), Icon: HeartPulse, act: () => void check() },
    {
      name: t('ws.rename'),
      Icon: Pencil,
      act() {
        // Editing withdraws an open question about deleting, so that the two do not stand side by
        // side.
        setLeaving(false)
        onEdit()
      },
    },
    { name: t('ws.delete'), Icon: Trash2, act: () => setLeaving(true) },
  ]

  return (
    <>
      <Fault text={test?.error} />
      <footer>
        <Button disabled={isConnecting || !isEnabled} onClick={onConnect}>
          {isConnecting ? <Spinner size={13} /> : <Plug size={13} aria-hidden />}
          {t('mcp.connect')}
        </Button>
        <Button variant="ghost" disabled={test?.isRunning || !isEnabled} onClick={() => void run()}>
          {test?.isRunning ? <Spinner size={13} /> : <Zap size={13} aria-hidden />}
          {t('mcp.test')}
        </Button>
        {test?.ok && <Stamp tone="ok">{t('mcp.ok')}</Stamp>}
        <span className="item-end">
          {others.map(({ name, Icon, act }) => (
            <IconButton key={name} aria-label={name} title={name} onClick={act}>
              <Icon size={14} aria-hidden />
            </IconButton>
          ))}
        </span>
      </footer>
      {isLeaving && (
        <p className="banner is-bad" role="alert">
          <span>{t('mcp.confirmDelete')}</span>
          <Button variant="danger" onClick={() => void remove()}>
            {t('ws.delete')}
          </Button>
          <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={() => setLeaving(false)}>
            <X size={14} aria-hidden />
          </IconButton>
        </p>
      )}
    </>
  )
}

/**
 * Null before the first test, then isRunning alone, then either ok or an error. The states do not
 * overlap, because each one replaces the whole object.
 */
interface TestResult {
  isRunning?: boolean
  ok?: boolean
  error?: string | undefined
}

/** Asks a server for its tools, to see whether it works as it is written down. */
function useTest(server: MCPServerConfig) {
  const [test, setTest] = useState<TestResult | null>(null)
  async function run() {
    // This also wipes the last outcome, so an old error or stamp does not stand beside the
    // spinner.
    setTest({ isRunning: true })
    try {
      const reply = await ask('mcpTest', server)
      // A server that answers with a failure and a call that throws both end up as an error text,
      // shown above the buttons.
      setTest(reply.ok ? { ok: true } : { error: reply.error })
    } catch (error) {
      setTest({ error: errorTextOf(error) || String(error) })
    }
  }
  return { test, run }
}
