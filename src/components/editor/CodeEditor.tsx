import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useText } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { isWriting } from '../../lib/typing.ts'
import { useAppStore } from '../../store/appStore.ts'
import { EditorAi } from './ai/EditorAi.tsx'
import { followTabs, openText } from './models.ts'
import { chosenOptions, FIXED_OPTIONS } from './options.ts'
import { editor } from './setup.ts'
import { mutedBrackets } from './textModel.ts'
import { NOT_UTF8 } from './texts.ts'
import { useEditorTheme } from './useEditorTheme.ts'

export type CodeView = editor.IStandaloneCodeEditor

interface CodeEditorProps {
  /** The tab on show. */
  path: string
  /** Hears of the editor when it is there, and of null when it goes. */
  onView: (view: CodeView | null) => void
}

/** One editor for all tabs: each has a text of its own, which the editor shows in turn. */
export function CodeEditor({ path, onView }: CodeEditorProps) {
  const place = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<CodeView | null>(null)
  const settings = useAppStore((s) => s.settings)
  const readOnly = useAppStore((s) => s.tabs.some((tab) => tab.path === path && tab.readOnly))
  const theme = useEditorTheme()

  // Stands before the effect that ends the editor, or there would be no place left to remember.
  useLayoutEffect(() => {
    const text = openText(path)
    if (!view || !text) return
    view.setModel(text.model)
    view.restoreViewState(text.place)
    if (!isWriting(document.activeElement)) view.focus()
    return () => {
      text.place = view.saveViewState()
    }
  }, [view, path])

  useLayoutEffect(() => {
    if (!place.current) return
    const made = editor.create(place.current, { ...FIXED_OPTIONS, model: null })
    const unfollow = followTabs()
    setView(made)
    onView(made)
    // Ended before whoever comes next takes the focus: an editor that ends takes it from them.
    return () => {
      unfollow()
      onView(null)
      made.dispose()
    }
  }, [onView])

  useLayoutEffect(() => {
    view?.updateOptions(chosenOptions(settings))
    // Another tab size gives the texts back all that they were born with.
    editor.getModels().forEach(mutedBrackets)
  }, [view, settings])
  const readOnlyMessage = useText()(NOT_UTF8)
  useLayoutEffect(
    () =>
      view?.updateOptions({
        readOnly,
        readOnlyMessage: { value: readOnlyMessage },
        ariaLabel: leafName(path),
      }),
    [view, readOnly, readOnlyMessage, path],
  )
  useEffect(() => editor.setTheme(theme), [theme])

  return (
    <div className="code-editor" dir="ltr">
      <div ref={place} className="code-editor-place" />
      {view && <EditorAi key={path} view={view} path={path} />}
    </div>
  )
}
