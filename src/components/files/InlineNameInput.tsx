import { useEffect, useRef, useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'

interface InlineNameInputProps {
  initial?: string
  selectAll?: boolean
  /** Leaving the field takes the name, in place of giving it up. */
  commitOnBlur?: boolean
  /** Never gets an empty name. */
  onCommit: (name: string) => void
  onCancel: () => void
}

/** The name of an entry, typed where it stands in the tree. */
export function InlineNameInput({
  initial = '',
  selectAll = false,
  commitOnBlur = false,
  onCommit,
  onCancel,
}: InlineNameInputProps) {
  const t = useT()
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState(initial)
  useEffect(() => {
    const tree = field.current?.closest('[role="tree"]')
    field.current?.focus()
    if (selectAll) field.current?.select()
    return () => {
      // Gone with the focus in it, it leaves that to the row which Tab reaches.
      if (document.activeElement === document.body)
        tree?.querySelector<HTMLElement>('[role="treeitem"][tabindex="0"]')?.focus()
    }
  }, [selectAll])
  useKeyLayer(true, ({ key }) => {
    if (key !== 'Escape') return undefined
    onCancel()
    return 'take'
  })
  const commit = () => {
    const name = typed.trim()
    if (name) onCommit(name)
    else onCancel()
  }
  return (
    <input
      ref={field}
      className="input tree-input"
      dir="auto"
      spellCheck={false}
      aria-label={t('ws.name')}
      value={typed}
      onChange={({ target }) => setTyped(target.value)}
      // The row would take the click, and its keys, for its own.
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
        // Else the button that gets the focus next would take the same key for a click.
        event.preventDefault()
        commit()
      }}
      onBlur={commitOnBlur ? commit : onCancel}
    />
  )
}
