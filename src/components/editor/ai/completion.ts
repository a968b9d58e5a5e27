import type { editor, IDisposable, languages, Position } from 'monaco-editor/editor'
import type { CompletionParams } from '../../../../shared/bridge/models.ts'
import { looksLikeSecretFile } from '../../../../shared/workspace/secretFiles.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { stripCodeFence } from './stripCodeFence.ts'

const INLINE_MAX_DOC_CHARS = 200 * 1024
const INLINE_BEFORE_CHARS = 2000
const INLINE_AFTER_CHARS = 500
const INLINE_MAX_TOKENS = 96
const INLINE_COMPLETION_PROMPT =
  'Continue the code exactly where the cursor is. Output ONLY the continuation text that should be inserted at <CURSOR>, no repetition of existing code.'
const INLINE_COMPLETION_SYSTEM =
  'You are a code completion engine. Output only raw code to insert at <CURSOR>. No markdown fences, no explanations.'
/** Every question costs money and runs to its end, so none is asked while someone types on. */
const PAUSE_MS = 250

type Suggestions = languages.InlineCompletions
const NOTHING: Suggestions = { items: [] }

/**
 * Grey text behind the cursor. The editor asks for all of its texts, those of a diff included: only `view` is served.
 * What fails is never told, and late answers are dropped.
 */
export function inlineCompletionProvider(
  { registerInlineCompletionsProvider }: Pick<typeof languages, 'registerInlineCompletionsProvider'>,
  view: Pick<editor.ICodeEditor, 'getModel'>,
  isEnabled: () => boolean,
): IDisposable {
  let newest = 0
  const registered = registerInlineCompletionsProvider('*', {
    debounceDelayMs: PAUSE_MS,
    async provideInlineCompletions(model, position) {
      newest += 1
      const own = newest
      if (!isEnabled() || model !== view.getModel()) return NOTHING
      const question = questionAt(model, position)
      const reply = question && (await bridgeCall('aiComplete', question))
      if (own !== newest || !reply?.ok) return NOTHING
      const insertText = stripCodeFence(reply.text)
      if (!insertText.trim()) return NOTHING
      // Without a range of its own, it would pass for another form of the word before the cursor.
      return { items: [{ insertText, range: emptyRange(position) }] }
    },
    disposeInlineCompletions() {},
  })
  return {
    dispose() {
      newest += 1
      registered.dispose()
    },
  }
}

function questionAt(model: editor.ITextModel, position: Position): CompletionParams | null {
  if (model.getValueLength() > INLINE_MAX_DOC_CHARS || looksLikeSecretFile(model.uri.path)) return null
  const cursor = model.getOffsetAt(position)
  const text = model.getValue()
  const before = text.slice(Math.max(0, cursor - INLINE_BEFORE_CHARS), cursor)
  const after = text.slice(cursor, cursor + INLINE_AFTER_CHARS)
  if (!before.trim() && !after.trim()) return null
  return {
    prompt: INLINE_COMPLETION_PROMPT,
    context: `${before}<CURSOR>${after}`,
    system: INLINE_COMPLETION_SYSTEM,
    maxTokens: INLINE_MAX_TOKENS,
  }
}

const emptyRange = ({ lineNumber, column }: Position) => ({
  startLineNumber: lineNumber,
  startColumn: column,
  endLineNumber: lineNumber,
  endColumn: column,
})
