/*
 * Ties the model's help to one editor: it registers the completions and the actions, and shows the
 * widget for the request that an action makes.
 */
import { useEffect, useState } from 'react'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { CodeView } from '../CodeEditor.tsx'
import { languages } from '../setup.ts'
import { registerEditorActions } from './actions.ts'
import { inlineCompletionProvider } from './completion.ts'
import { InlineEditWidget } from './InlineEditWidget.tsx'
import { type InlineEditRequest, requestFor } from './request.ts'

/** What the model does in the editor: it completes, rewrites and explains. */
export function EditorAi({ view, path }: { view: CodeView; path: string }) {
  const language = useAppStore((s) => s.settings.language)
  const [request, setRequest] = useState<InlineEditRequest | null>(null)

  useEffect(() => {
    // Asked through a function that reads the store at each call, so a changed setting counts
    // without registering anew.
    const isEnabled = () => readField(fields.inlineSuggestions, useAppStore.getState().settings)
    const completion = inlineCompletionProvider(languages, view, isEnabled)
    return () => completion.dispose()
  }, [view])
  // The actions hold the path and the language they were registered with, so a change of either
  // replaces them.
  useEffect(
    () => registerEditorActions(view, language, (preset) => setRequest(requestFor(view, path, preset))),
    [view, language, path],
  )

  if (!request) return null
  // Another seq mounts a fresh widget, with no instruction or result left from the one before.
  return <InlineEditWidget key={request.seq} view={view} request={request} onClose={() => setRequest(null)} />
}
