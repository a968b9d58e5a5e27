/*
 * Draws the form for a new entry, while the state behind it belongs to the entry that the caller
 * passes in. Typing goes to setCreateName, submitting only calls onCommit, and both Escape and the
 * cancel button call resetCreate.
 */
import { X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { pathRelativeTo } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { TextInput } from '../ui/inputs.tsx'
import type { NewEntry } from './newEntry.ts'

/** Asks for the name of a new entry, and says where it will lie. */
export function CreateRow({ entry, onCommit }: { entry: NewEntry; onCommit: () => void }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  // Serves the focus as well as the check for Escape. Asking for a folder while the form for a
  // file is open keeps the form mounted, so the effect must depend on mode and folder to focus the
  // field again.
  const field = useRef<HTMLInputElement>(null)
  const { createMode, createName, createDir, setCreateName, resetCreate } = entry
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asks for another one is about to type
  useEffect(() => field.current?.focus(), [createMode, createDir])
  useKeyLayer(true, ({ key, target }) => {
    // Escape counts only in the name field; pressed elsewhere, it leaves the typed name alone.
    if (key !== 'Escape' || target !== field.current) return undefined
    resetCreate()
    return 'take'
  })
  return (
    <form
      className="tree-create"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        onCommit()
      }}
    >
      {createDir !== workspace && (
        <code dir="ltr" title={createDir}>
          {pathRelativeTo(createDir, workspace)}/
        </code>
      )}
      <TextInput
        ref={field}
        dir={createName ? 'auto' : undefined}
        spellCheck={false}
        placeholder={t('ws.name')}
        aria-label={t(createMode === 'dir' ? 'ws.newFolder' : 'ws.newFile')}
        value={createName}
        onChange={({ target }) => setCreateName(target.value)}
      />
      <Button type="submit" variant="primary">
        {t('ws.create')}
      </Button>
      <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={resetCreate}>
        <X size={14} aria-hidden />
      </IconButton>
    </form>
  )
}
