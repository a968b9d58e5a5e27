import { useEffect, useLayoutEffect, useRef } from 'react'
import { languageForPath } from './language.ts'
import { editor } from './setup.ts'
import { useEditorTheme } from './useEditorTheme.ts'

export interface DiffEditorProps {
  path: string
  oldText: string
  newText: string
  /** Both texts side by side, instead of one below the other. */
  isSplit: boolean
}

/** Two texts in the code editor, to be read only. Loaded lazily: it brings the whole editor along. */
export default function DiffEditor({ path, oldText, newText, isSplit }: DiffEditorProps) {
  const place = useRef<HTMLDivElement>(null)
  const view = useRef<editor.IStandaloneDiffEditor>(undefined)
  const theme = useEditorTheme()

  // Ended before the dialog gives the focus back: an editor that ends takes the focus from whoever has it.
  useLayoutEffect(() => {
    if (!place.current) return
    const diff = editor.createDiffEditor(place.current, {
      readOnly: true,
      domReadOnly: true,
      automaticLayout: true,
      minimap: { enabled: false },
      scrollBeyondLastLine: false,
      fontSize: 12,
      fontFamily: 'var(--mono)',
      // The dialog is narrower than what the editor takes for wide enough.
      useInlineViewWhenSpaceIsLimited: false,
      renderOverviewRuler: false,
      renderGutterMenu: false,
      glyphMargin: false,
      lineDecorationsWidth: 20,
      lineNumbersMinChars: 5,
      overviewRulerLanes: 0,
      overviewRulerBorder: false,
      bracketPairColorization: { enabled: false },
    })
    view.current = diff
    return () => {
      view.current = undefined
      diff.dispose()
    }
  }, [])

  useEffect(() => {
    const language = languageForPath(path)
    const model = {
      original: editor.createModel(oldText, language),
      modified: editor.createModel(newText, language),
    }
    view.current?.setModel(model)
    const shown = view.current?.onDidUpdateDiff(() => {
      shown?.dispose()
      view.current?.revealFirstDiff()
    })
    return () => {
      shown?.dispose()
      view.current?.setModel(null)
      model.original.dispose()
      model.modified.dispose()
    }
  }, [path, oldText, newText])

  useEffect(() => view.current?.updateOptions({ renderSideBySide: isSplit }), [isSplit])
  useEffect(() => editor.setTheme(theme), [theme])

  return <div ref={place} className="diff-editor" dir="ltr" />
}
