/*
 * Loads the recent journals and shows them as rows of the palette, below a row that leads back to
 * the commands. Loading, failure and an empty list become a status line under the same heading.
 */
import { Command, ScrollText } from 'lucide-react'
import { useLoad } from '../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { copyText } from '../../lib/clipboard.ts'
import { useAppStore } from '../../store/appStore.ts'
import { journalLabel, lastJournals } from './journals.ts'
import { type PaletteRow, PaletteView } from './PaletteView.tsx'

/** The journals of the last runs. Choosing one copies its path. */
export function JournalView() {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const { data, error, loading } = useLoad(lastJournals, [])

  // The palette closes before the copy is awaited, and the notice follows when the outcome is
  // known. Both actions are taken from the store first, so they still work once this view is gone.
  async function copy(file: string): Promise<void> {
    const { setPalette, notify } = useAppStore.getState()
    setPalette(false)
    notify(t((await copyText(file)) ? 'pal.journal.copied' : 'pal.journal.copyFailed'))
  }
  const back = () => useAppStore.getState().setPalette(true)
  const rows: PaletteRow[] = [
    { id: 'journalBack', icon: Command, label: t('pal.journal.back'), isPinned: true, run: back },
    ...(data ?? []).map((journal) => ({
      id: journal.file,
      icon: ScrollText,
      label: digits(journalLabel(journal, language, t)),
      isPinned: true,
      run: () => void copy(journal.file),
    })),
  ]
  // Failure outranks loading, and loading outranks an empty list. With journals at hand the status
  // is null.
  const status = error ? 'failed' : loading ? 'loading' : data?.length === 0 ? 'empty' : null
  return (
    <PaletteView
      sections={[{ title: 'pal.sec.journals', rows, status: status && t(`pal.journal.${status}`) }]}
      onBack={back}
    />
  )
}
