/*
 * Draws facts as chips, with a text field at the end of the list for adding more. The items belong
 * to the parent: the list only reports additions and removals through callbacks and keeps nothing
 * but the half-typed text. A chip without a removal callback carries the folder mark in place of
 * its button.
 */
import { Folder, X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { TextInput } from '../../ui/inputs.tsx'
import { withItem } from './model.ts'
import { FROM_FOLDER } from './texts.ts'

interface DnaChipProps {
  label: string
  /** What the button removes. */
  title: string
  /** None for what a folder has brought along. */
  onRemove: (() => void) | undefined
}

/** One fact of the profile. */
export function DnaChip({ label, title, onRemove }: DnaChipProps) {
  return (
    <span className="chip dna-chip">
      <bdi title={label}>{label}</bdi>
      {onRemove ? (
        <button type="button" aria-label={title} title={title} onClick={onRemove}>
          <X size={11} aria-hidden />
        </button>
      ) : (
        <FolderMark />
      )}
    </span>
  )
}

/** Stands where the user's own facts have the button that removes them. */
export function FolderMark() {
  const title = useText()(FROM_FOLDER)
  return (
    <span role="img" className="dna-from-folder" aria-label={title} title={title}>
      <Folder size={11} aria-hidden />
    </span>
  )
}

interface DnaChipListProps {
  label: string
  placeholder: string
  items: readonly string[]
  /**
   * Decides for each item whether its chip gets a removal button or the folder mark.
   */
  isOwn: (item: string) => boolean
  onAdd: (item: string) => void
  onRemove: (item: string) => void
}

export function DnaChipList({ label, placeholder, items, isOwn, onAdd, onRemove }: DnaChipListProps) {
  const t = useT()
  const [typed, setTyped] = useState('')

  function hear(event: KeyboardEvent) {
    // While an input method is composing, Enter confirms the candidate word and must not add a
    // chip.
    if (event.nativeEvent.isComposing) return
    // Escape clears the field and then falls out at the Enter test below.
    if (event.key === 'Escape') setTyped('')
    const item = typed.trim()
    if (event.key !== 'Enter' || !item) return
    // Keeps Enter from also submitting a form around the field.
    event.preventDefault()
    // Cleared before the check below, so an entry that withItem turns down vanishes from the field
    // as well.
    setTyped('')
    // Only the truth of withItem's result is used here; the parent gets the trimmed item, so "
    // Rust " arrives as "Rust".
    if (withItem(items, item)) onAdd(item)
  }

  // The item text is the React key, so items must not repeat within a list.
  return (
    <div className="dna-list">
      <h4>{label}</h4>
      <div className="dna-chips">
        {items.map((item) => (
          <DnaChip
            key={item}
            label={item}
            title={t('dna.remove')}
            onRemove={isOwn(item) ? () => onRemove(item) : undefined}
          />
        ))}
        <TextInput
          dir={typed ? 'auto' : undefined}
          spellCheck={false}
          placeholder={placeholder}
          title={t('dna.addTip')}
          aria-label={`${label} — ${t('dna.addTip')}`}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={hear}
        />
      </div>
    </div>
  )
}
