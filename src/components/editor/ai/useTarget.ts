import type { editor } from 'monaco-editor/editor'
import { useEffect, useRef } from 'react'
import type { CodeView } from '../CodeEditor.tsx'
import type { InlineEditRequest } from './request.ts'

/** Marks the code that is spoken of, and gives back the way to replace it: one step for the user to take back. */
export function useTarget(view: CodeView, { range, selection }: InlineEditRequest): (text: string) => void {
  const mark = useRef<editor.IEditorDecorationsCollection>(undefined)
  useEffect(() => {
    // The agent may write above it meanwhile: a mark moves with its lines.
    const marked = view.createDecorationsCollection([{ range, options: { className: 'inline-edit-target' } }])
    mark.current = marked
    return () => marked.clear()
  }, [view, range])

  return (text) => {
    const target = mark.current?.getRange(0) ?? range
    view.pushUndoStop()
    view.executeEdits('varova-inline-edit', [{ range: target, text: withLastBreak(text, selection) }])
    view.pushUndoStop()
  }
}

/** Whole lines end with a break that models leave out: without it, the next line would hang on the last one. */
export const withLastBreak = (text: string, before: string): string =>
  before.endsWith('\n') && !text.endsWith('\n') ? `${text}\n` : text
