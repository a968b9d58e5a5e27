import type { McpHealthSnapshot } from '../../../../shared/mcp.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { restartsText } from './texts.ts'

/** How a server does, as a dot. Its colours and stripes stand in the sheet, by the status. */
export function HealthDot({ health }: { health: McpHealthSnapshot | undefined }) {
  const t = useT()
  const text = useText()
  const { status = 'starting', lastError, latencyMs, restarts = 0 } = health ?? {}
  const facts = [
    status,
    latencyMs !== undefined && `${latencyMs} ms`,
    restarts > 0 && text(restartsText(restarts)),
  ]
  const tip =
    status === 'quarantined'
      ? t('mcp.healthQuarantine')
      : lastError
        ? `${status} · ${lastError}`
        : facts.filter(Boolean).join(' · ')
  return <i role="img" aria-label={tip} title={tip} className={`mcp-dot is-${status}`} />
}
