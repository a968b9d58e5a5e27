/*
 * Draws one registry result and puts a question between the first click and the adding. The first
 * button only reports the result's id through onAsk; the parent then sets isAsked, and the footer
 * changes to a confirmation whose button calls onAdd. The state stays with the parent, so one
 * question can be open across all the cards.
 */
import { Plus, X } from 'lucide-react'
import type { McpRegistryResult } from '../../../../../shared/mcp.ts'
import { useT } from '../../../../hooks/useT.ts'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { DocsLink } from './DocsLink.tsx'
import { LaunchLine } from './LaunchLine.tsx'
import { LogoTile } from './LogoTile.tsx'

interface RegistryResultCardProps {
  result: McpRegistryResult
  /** Waits for a yes: anybody can put a server into the registry. */
  isAsked: boolean
  isAdding: boolean
  /**
   * Called with this result's id to raise the question and with null to withdraw it.
   */
  onAsk: (id: string | null) => void
  onAdd: () => void
  onCustomize: () => void
}

export function RegistryResultCard(props: RegistryResultCardProps) {
  const { result, isAsked, isAdding, onAsk, onAdd, onCustomize } = props
  // The title falls back to the name when it is empty, both in the heading and for the logo. The
  // id is shown beneath, which tells apart results that share a title. A status gets a warning
  // stamp unless it is missing or 'active'.
  const { id, name, title, transport, version, status, description, docsUrl } = result
  const t = useT()
  // While the question is open, the buttons for customizing and the documentation are gone. The
  // launch line stays above it, so the user still sees what is being agreed to.
  return (
    <li className="panel mcp-offered">
      <header>
        <LogoTile of={{ name: title || name }} />
        <div className="item-texts">
          <h3 title={id}>
            <bdi>{title || name}</bdi>
          </h3>
          <bdi>{id}</bdi>
        </div>
        {status && status !== 'active' && <Stamp tone="warn">{status}</Stamp>}
        {version && <Stamp dir="ltr">v{version}</Stamp>}
        <span className="tag">{transport}</span>
      </header>
      {description && (
        <p className="mcp-two-lines" dir="auto" title={description}>
          {description}
        </p>
      )}
      <LaunchLine of={result} />
      {isAsked ? (
        <footer>
          <span>{t('mcp.registry.confirmAdd')}</span>
          <Button variant="primary" autoFocus onClick={onAdd}>
            {t('mcp.registry.add')}
          </Button>
          <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={() => onAsk(null)}>
            <X size={14} aria-hidden />
          </IconButton>
        </footer>
      ) : (
        <footer>
          <Button disabled={isAdding} onClick={() => onAsk(id)}>
            {isAdding ? <Spinner /> : <Plus size={13} aria-hidden />}
            {t('mcp.registry.add')}
          </Button>
          <Button variant="ghost" onClick={onCustomize}>
            {t('mcp.registry.customize')}
          </Button>
          <DocsLink url={docsUrl} />
        </footer>
      )}
    </li>
  )
}
