/*
 * Draws one catalogue entry with what it will launch, what the user has to supply, and the buttons
 * to add or customize it. It holds no state: the parent says whether the entry is added or being
 * saved, and decides what both buttons do.
 */
import { Check, Plus } from 'lucide-react'
import { useT, useText } from '../../../../hooks/useT.ts'
import type { McpCatalogEntry } from '../../../../lib/mcp/catalogue.ts'
import { Button } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { DocsLink } from './DocsLink.tsx'
import { LaunchLine } from './LaunchLine.tsx'
import { LogoTile } from './LogoTile.tsx'

/**
 * The two flags may change independently. Either one disables adding, while customizing stays
 * possible in every case.
 */
interface CatalogCardProps {
  entry: McpCatalogEntry
  isAdded: boolean
  isBusy: boolean
  onAdd: () => void
  onCustomize: () => void
}

export function CatalogCard({ entry, isAdded, isBusy, onAdd, onCustomize }: CatalogCardProps) {
  const t = useT()
  const text = useText()
  // The default list matters because its length is read below, where a missing one would throw.
  const { name, publisher, category, transport, description, envHints = [], note, manual, docsUrl } = entry
  // A manual entry gets the label for setting up, as its button opens a form in the catalogue tab
  // instead of saving at once.
  const add = t(manual ? 'mcp.catalog.setup' : 'mcp.catalog.addOneClick')
  // The check mark is seen once the entry is added, but a running save puts the spinner in its
  // place.
  const Icon = isAdded ? Check : Plus
  return (
    <li className="panel mcp-offered">
      <header>
        <LogoTile of={{ name, catalogId: entry.id }} />
        <div className="item-texts">
          <h3 title={name}>
            <bdi>{name}</bdi>
          </h3>
          <bdi title={publisher}>{publisher}</bdi>
        </div>
        <span className="tag">{transport}</span>
      </header>
      <p>{text(description)}</p>
      <LaunchLine of={entry} />
      {envHints.length > 0 && (
        <ul className="mcp-todo">
          {envHints.map((hint) => (
            <li key={hint.en}>{text(hint)}</li>
          ))}
        </ul>
      )}
      {note && <p className="hint">{text(note)}</p>}
      <footer>
        <Button title={add} disabled={isAdded || isBusy} onClick={onAdd}>
          {isBusy ? <Spinner /> : <Icon size={13} aria-hidden />}
          {add}
        </Button>
        <Button variant="ghost" onClick={onCustomize}>
          {t('mcp.registry.customize')}
        </Button>
        <DocsLink url={docsUrl} />
        <span className="item-end">
          {manual && <Stamp tone="warn">{t('mcp.catalog.manual')}</Stamp>}
          {isAdded && <Stamp tone="ok">{t('mcp.catalog.added')}</Stamp>}
          <Stamp dir="ltr">{category}</Stamp>
        </span>
      </footer>
    </li>
  )
}
