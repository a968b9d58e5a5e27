import type { McpHealthSnapshot } from '../../../../shared/mcp.ts'
import type { Translate } from '../../../i18n/translator.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { RESTARTS } from './texts.ts'

/** How a server does, as a dot. Its colours and stripes stand in the sheet, by the status. */
export function HealthDot({ health }: { health: McpHealthSnapshot | undefined }) {
  const t = useT()
  const restarts = useText()(RESTARTS)
  const tip = tipOf(health, t, restarts)
  return <i role="img" aria-label={tip} title={tip} className={`mcp-dot is-${health?.status ?? 'starting'}`} />
}

function tipOf(health: McpHealthSnapshot | undefined, t: Translate, restarts: string): string {
  const { status = 'starting', lastError, latencyMs, restarts: count = 0 } = health ?? {}
  if (status === 'quarantined') return t('mcp.healthQuarantine')
  if (lastError) return `${status} · ${lastError}`
  return [
    status,
    latencyMs !== undefined && `${latencyMs} ms`,
    count > 0 && restarts.replace('{n}', String(count)),
  ]
    .filter(Boolean)
    .join(' · ')
}
