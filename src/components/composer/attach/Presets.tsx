/*
 * Loads the saved texts through the bridge, narrows them by the words typed and puts the chosen
 * one into the composer. The answer is passed on unchecked, since filterPresets sorts out what is
 * no preset and also copes with the time before it arrives. While nothing is listed, a line tells
 * whether the texts are still loading, none exist or none match.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { oneLine } from '../../../../shared/base/text.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'
import { filterPresets } from './presetFilter.ts'

const PREVIEW_LENGTH = 90

/** The texts that the user has saved. */
export function Presets({ close }: { close(): void }) {
  const t = useT()
  const [words, setWords] = useState('')
  const { data, loading } = useLoad(() => ask('promptsList'), [])
  // Only actions are taken here, so there is no need to subscribe to the store.
  const { insertIntoComposer, notify } = useAppStore.getState()
  const presets = filterPresets(data, words)
  // Filtered a second time without words, to tell an empty collection from a search that finds
  // nothing.
  const isEmpty = filterPresets(data, '').length === 0
  // Closes first, then inserts the whole text, not the shortened preview.
  const choose = (text: string) => {
    close()
    insertIntoComposer(text)
    notify(t('presets.inserted'))
  }
  return (
    <>
      <header className="pop-head">
        <b>{t('presets.title')}</b>
        <IconButton aria-label={t('presets.close')} title={t('presets.close')} onClick={close}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      <TextInput
        ref={takeFocus}
        dir="auto"
        value={words}
        placeholder={t('presets.search')}
        aria-label={t('presets.search')}
        onChange={(event) => setWords(event.target.value)}
      />
      <div className="presets">
        {presets.map(({ id, name, text }) => (
          <button key={id} type="button" title={text} onClick={() => choose(text)}>
            <b dir="auto">{name}</b>
            <span dir="auto">{previewOf(text)}</span>
          </button>
        ))}
        {presets.length === 0 && (
          <p>{t(loading ? 'presets.loading' : isEmpty ? 'presets.empty' : 'presets.noMatch')}</p>
        )}
      </div>
    </>
  )
}

/**
 * Kept outside the component so that the ref is the same function at each render. A new one would
 * be called again each time and would pull the focus back to the field. React passes null on
 * removal, hence the question mark.
 */
const takeFocus = (field: HTMLInputElement | null): void => field?.focus()

function previewOf(text: string): string {
  // A text of several lines is made one line before it is measured: at 90 characters it stays
  // whole, at 91 it loses the last and gains an ellipsis.
  const line = oneLine(text)
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH)}…` : line
}
