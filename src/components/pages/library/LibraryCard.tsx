/*
 * Draws one library item as a card and carries out its two actions through the bridge. Both send
 * the item's id and report failures as a notice, so neither rejects into the click handler that
 * drops its promise. The card keeps no state: after a removal it calls `onRemoved`, and the owner
 * has to bring the list up to date.
 */
import { FolderOpen, X } from 'lucide-react'
import type { LibraryItem } from '../../../../shared/learned/library.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { IconButton } from '../../ui/Button.tsx'
import { expectAccepted } from './errors.ts'
import { formatLibraryDate, formatLibrarySize } from './format.ts'
import { libraryKindOf } from './kinds.ts'

interface LibraryCardProps {
  item: LibraryItem
  /**
   * Only an active card has the remove button; opening does not depend on it.
   */
  isActive: boolean
  onRemoved: () => void
}

/** A file, the way to it, and out of the library. */
export function LibraryCard({ item, isActive, onRemoved }: LibraryCardProps) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // Read once without subscribing, since an action does not need the card to render again.
  const { notify } = useAppStore.getState()
  const { label, icon: Icon } = libraryKindOf(item)

  async function open() {
    try {
      // Only a reply of exactly `false` counts as a failure here; an exception goes to the
      // `catch`, which adds the error's text.
      if ((await ask('libraryOpen', item.id)) === false) notify(t('lib.openFailed'))
    } catch (error) {
      notify(`${t('lib.openFailed')}: ${errorTextOf(error)}`)
    }
  }

  async function remove() {
    if (!confirmed(t('lib.forget.confirm'))) return
    try {
      // Throws on a refusal, so the notice of success and `onRemoved` are skipped and the card
      // stays.
      expectAccepted(await ask('libraryForget', item.id))
      notify(t('lib.forget.done'))
      onRemoved()
    } catch (error) {
      notify(`${t('lib.forget')}: ${errorTextOf(error)}`)
    }
  }

  return (
    <article className="panel library-card" aria-label={item.title}>
      <header>
        <span>{text(label)}</span>
        <bdi dir="ltr">{digits(formatLibrarySize(item.size))}</bdi>
      </header>
      <span className="library-thumb">
        <Icon size={22} strokeWidth={1.5} aria-hidden />
      </span>
      <div className="item-texts" title={item.path}>
        <bdi>{item.title}</bdi>
        <span>{digits(formatLibraryDate(item.createdAt, language))}</span>
      </div>
      <footer>
        <bdi>{item.origin}</bdi>
        {/* The first is always there, so that the keyboard comes to the card. */}
        <IconButton aria-label={t('lib.open')} title={t('lib.open')} onClick={() => void open()}>
          <FolderOpen size={14} aria-hidden />
        </IconButton>
        <span className="library-remove">
          {isActive && (
            <IconButton aria-label={t('lib.forget')} title={t('lib.forget')} onClick={() => void remove()}>
              <X size={14} aria-hidden />
            </IconButton>
          )}
        </span>
      </footer>
    </article>
  )
}
