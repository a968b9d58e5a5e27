import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Waiting } from '../ui/lazySurface.tsx'
import { editor } from './setup.ts'
import { textModel } from './textModel.ts'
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
  // The text is there before its colours and its differences: it is shown with them.
  const [isDrawn, setDrawn] = useState(false)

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
    })
    view.current = diff
    // All editors draw their hints by the last one that was made, and those of a diff end with it. The open file would
    // then fail at its next suggestion, and take the window along.
    editor.create(document.createElement('div'), { model: null }).dispose()
    return () => {
      view.current = undefined
      diff.dispose()
    }
  }, [])

  useEffect(() => {
    const model = { original: textModel(oldText, path), modified: textModel(newText, path) }
    view.current?.setModel(model)
    const shown = view.current?.onDidUpdateDiff(() => {
      shown?.dispose()
      view.current?.revealFirstDiff()
      setDrawn(true)
    })
    return () => {
      shown?.dispose()
      view.current?.setModel(null)
      model.original.dispose()
      model.modified.dispose()
      setDrawn(false)
    }
  }, [path, oldText, newText])

  useEffect(() => view.current?.updateOptions({ renderSideBySide: isSplit }), [isSplit])
  useEffect(() => editor.setTheme(theme), [theme])

  return (
    <>
      {!isDrawn && <Waiting />}
      <div ref={place} className="diff-editor" data-drawn={isDrawn} dir="ltr" />
    </>
  )
}
