import { useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

/** The name of the conversation. A double click edits it, and so does the keyboard's Enter. */
export function SessionTitle() {
  const t = useT()
  const session = useAppStore((s) => s.session)
  const [draft, setDraft] = useState<{ id: string; title: string } | null>(null)
  if (!session || draft?.id !== session.id) {
    const title = session?.title || t('chat.new')
    const edit = () => session && setDraft({ id: session.id, title: session.title })
    return (
      <button
        type="button"
        className="chat-title"
        dir="auto"
        title={title}
        // A press of a key is a click without a pointer.
        onClick={(event) => event.detail === 0 && edit()}
        onDoubleClick={edit}
      >
        {title}
      </button>
    )
  }

  function commit(): void {
    const title = draft?.title.trim()
    if (draft && title && title !== session?.title) useAppStore.getState().renameSession(draft.id, title)
    setDraft(null)
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the double click asked for it
      autoFocus
      className="chat-title"
      dir="auto"
      value={draft.title}
      aria-label={t('chat.new')}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setDraft({ ...draft, title: event.target.value })}
      onBlur={commit}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') setDraft(null)
      }}
    />
  )
}
