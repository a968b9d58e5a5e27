/*
 * Filters the built-in catalogue by search text and category, and adds entries from it. An entry
 * takes one of three ways: a manual one only opens a form, a plain one is saved at once, and one
 * that still needs values is saved first and then opened for editing. Which cards count as added
 * is worked out from the servers in the store, so they follow the settings without a list of their
 * own.
 */
import { useState } from 'react'
import { useT, useText } from '../../../../hooks/useT.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import {
  configFromCatalogEntry,
  isAdded,
  MCP_CATALOG,
  MCP_CATEGORIES,
  type McpCatalogEntry,
  type McpCategory,
  matchesCatalogue,
  needsManualSetup,
} from '../../../../lib/mcp/catalogue.ts'
import { formFromCatalogEntry, formFromConfig } from '../../../../lib/mcp/form.ts'
import { newId } from '../../../../lib/newId.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { saveMcpServer } from '../../../../store/settings/mcpServers.ts'
import { EmptyState } from '../../../ui/EmptyState.tsx'
import { SegmentedControl } from '../../../ui/SegmentedControl.tsx'
import { SearchField } from '../../kit/SearchField.tsx'
import type { Adding } from './adding.ts'
import { CatalogCard } from './CatalogCard.tsx'
import { CATEGORIES } from './texts.ts'

/** Servers that are known to work, each added with one click. */
export function CatalogTab({ onForm, onAdded }: Adding) {
  const t = useT()
  const text = useText()
  const servers = useAppStore((s) => s.settings.mcpServers)
  const notify = useAppStore((s) => s.notify)
  const [query, setQuery] = useState('')
  const [category, setCategory] = useState<McpCategory>('All')
  // Holds the id of the entry being saved, so that the spinner appears on that card and not on all
  // of them.
  const [busy, setBusy] = useState<string | null>(null)
  const [error, setError] = useState('')
  const shown = MCP_CATALOG.filter((entry) => matchesCatalogue(entry, query, category))

  // Manual entries leave before anything is saved or marked as busy. For the others the order
  // counts: onAdded and the notice come after the awaited save, so a refused one reports no
  // success and opens no form.
  async function add(entry: McpCatalogEntry) {
    if (entry.manual) return onForm(formFromCatalogEntry(entry))
    const server = configFromCatalogEntry(entry, newId())
    setBusy(entry.id)
    setError('')
    try {
      await saveMcpServer(server)
      onAdded()
      notify(t('mcp.catalog.addedToast', null, { name: entry.name }))
      // As it was sent: of what came back, a placeholder in a header would be masked like a secret.
      if (needsManualSetup(entry)) onForm(formFromConfig(server))
    } catch (refusal) {
      // The general message steps in for an error without text, since an empty string would hide
      // the alert altogether.
      setError(errorTextOf(refusal) || t('mcp.err.save'))
    }
    // Reached after a refusal too, because the catch doesn't throw again. Otherwise the card would
    // keep its spinner and a disabled button.
    setBusy(null)
  }

  return (
    <div className="mcp-tab">
      <SearchField label={t('mcp.catalog.search')} value={query} onChange={setQuery} />
      <SegmentedControl
        ariaLabel={text(CATEGORIES)}
        value={category}
        options={MCP_CATEGORIES.map((value) => ({
          value,
          label: value === 'All' ? t('mcp.catalog.all') : value,
        }))}
        onChange={setCategory}
      />
      <p className="hint">{t('mcp.catalog.hint')}</p>
      {error && (
        <p role="alert" className="field-error">
          {error}
        </p>
      )}
      {shown.length === 0 && <EmptyState sub={t('mcp.catalog.empty')} />}
      <ul className="panels">
        {shown.map((entry) => (
          <CatalogCard
            key={entry.id}
            entry={entry}
            isAdded={isAdded(entry, servers)}
            isBusy={busy === entry.id}
            onAdd={() => void add(entry)}
            onCustomize={() => onForm(formFromCatalogEntry(entry))}
          />
        ))}
      </ul>
    </div>
  )
}
