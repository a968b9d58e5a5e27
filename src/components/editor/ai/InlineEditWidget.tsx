/*
 * Runs a small dialog at the selected code through three states: the prompt, loading, and the
 * preview. A good reply leads on to the preview, and a failure leads back to the prompt with a
 * message that goes after a while. The code is changed only when the preview is accepted.
 * Cancelling works in every state and returns the focus to the editor.
 */
import { Sparkles } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { fenced } from '../../../../shared/base/text.ts'
import { looksLikeSecretFile } from '../../../../shared/workspace/secretFiles.ts'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { leafName } from '../../../lib/paths.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { Kbd } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import type { CodeView } from '../CodeEditor.tsx'
import { fenceWord, INLINE_EDIT_PRESETS, type InlineEditRequest, IS_SECRET } from './request.ts'
import { stripCodeFence } from './stripCodeFence.ts'
import { usePlacement } from './usePlacement.ts'
import { useTarget } from './useTarget.ts'

const MAX_TOKENS = 1024
const ERROR_MS = 4000

interface InlineEditWidgetProps {
  view: CodeView
  /** Another request is another widget. */
  request: InlineEditRequest
  onClose: () => void
}

/** Asks for an instruction, shows what the model makes of the code, and puts it in its place. */
export function InlineEditWidget({ view, request, onClose }: InlineEditWidgetProps) {
  const t = useT()
  const text = useText()
  const [state, setState] = useState<'prompt' | 'loading' | 'preview'>('prompt')
  // The preset only fills the field at the start, and its text can be edited before it is sent.
  const [instruction, setInstruction] = useState(request.preset ? t(INLINE_EDIT_PRESETS[request.preset]) : '')
  const [result, setResult] = useState('')
  const [error, flashError] = useFlash<string>(ERROR_MS)
  const box = useRef<HTMLDivElement>(null)
  const place = usePlacement(view, request.range, box, state)
  const replace = useTarget(view, request)

  // A menu that has just closed gives the focus back to the editor first.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      // When a state change removes the element that had the focus, the browser lets it fall to
      // the body, so the body counts as free too.
      const { activeElement, body } = document
      // Whoever writes elsewhere meanwhile goes on there.
      const isFree = state === 'prompt' || activeElement === body || box.current?.contains(activeElement)
      // Each state marks one element with data-first: the input, then the cancel button, then the
      // one that applies the result. Enter in the preview thus accepts it.
      if (isFree) box.current?.querySelector<HTMLElement>('[data-first]')?.focus()
    })
    // Drops a frame that is still waiting, so that a state which has passed does not move the
    // focus.
    return () => cancelAnimationFrame(frame)
  }, [state])

  // Also the way out after applying, so both endings leave the cursor in the code.
  function cancel(): void {
    onClose()
    view.focus()
  }
  // In the prompt the input handles Escape itself. The other two states have no such field, so
  // they listen through the key layer, wherever the focus is.
  useKeyLayer(state !== 'prompt', ({ key }) => {
    if (key !== 'Escape') return undefined
    cancel()
    return 'take'
  })
  function press(event: KeyboardEvent): void {
    // While an input method is composing, Enter and Escape belong to it: Enter picks a word there
    // and must not send the instruction.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') void generate()
    else if (event.key === 'Escape') cancel()
    else return
    event.preventDefault()
    // Keeps the handled keys from whatever listens further up; all others pass on untouched.
    event.stopPropagation()
  }

  async function generate(): Promise<void> {
    // The button is disabled for a blank instruction, but Enter in the field arrives here all the
    // same.
    if (!instruction.trim()) return
    // Tested before anything is sent. The state stays at the prompt, where the message is shown.
    if (looksLikeSecretFile(request.path)) return flashError(text(IS_SECRET))
    setState('loading')
    // Takes away the message of an earlier try, or it could still stand there if this one fails
    // soon.
    flashError(null)
    // Fenced, so that the model can tell the code from the instruction in front of it.
    const code = fenced(request.selection, fenceWord(request.path))
    const reply = await bridgeCall('aiComplete', {
      prompt: `${instruction.trim()}\n\nSelected code:\n${code}`,
      context: request.selection,
      maxTokens: MAX_TOKENS,
    })
    // A reply that succeeded but holds no text counts as a failure, as there would be nothing to
    // preview.
    if (reply?.ok && reply.text) {
      // The fence is removed before the preview, so what is shown is exactly what gets applied.
      setResult(stripCodeFence(reply.text))
      return setState('preview')
    }
    // The reply's own error is preferred. No reply, an empty text and an error without words all
    // get the general message.
    flashError((reply && !reply.ok && reply.error) || t('editor.inlineEdit.failed'))
    // The widget stays mounted, so the instruction is still in the field for another try.
    setState('prompt')
  }

  // The text goes in first, while the widget is still there; cancelling then closes it.
  function apply(): void {
    replace(result)
    cancel()
  }

  return (
    <div
      ref={box}
      className="float inline-edit"
      style={place}
      dir="ltr"
      role="dialog"
      aria-label={t('editor.inlineEdit')}
    >
      {state === 'prompt' && (
        <>
          {error && (
            <p role="alert" dir="auto">
              {error}
            </p>
          )}
          <div className="inline-edit-row">
            <Sparkles size={14} aria-hidden />
            <input
              data-first
              className="input"
              dir="auto"
              value={instruction}
              placeholder={t('editor.inlineEdit.ph')}
              aria-label={t('editor.inlineEdit.ph')}
              onChange={(event) => setInstruction(event.target.value)}
              onKeyDown={press}
            />
            <Button variant="primary" disabled={!instruction.trim()} onClick={() => void generate()}>
              {t('editor.inlineEdit.generate')}
            </Button>
            <Button variant="ghost" onClick={cancel}>
              {t('ws.cancel')}
            </Button>
          </div>
          {!error && (
            <div className="inline-edit-hints">
              <Kbd>↵</Kbd> {t('editor.inlineEdit.generate')}
              <Kbd>esc</Kbd> {t('ws.cancel')}
            </div>
          )}
        </>
      )}
      {state === 'loading' && (
        <div className="inline-edit-row">
          <Sparkles size={14} aria-hidden />
          <Spinner />
          <span role="status">{t('editor.inlineEdit.working')}</span>
          <Button variant="ghost" data-first onClick={cancel}>
            {t('ws.cancel')}
          </Button>
        </div>
      )}
      {state === 'preview' && (
        <>
          <div className="inline-edit-row">
            <Sparkles size={14} aria-hidden />
            <span title={request.path}>{leafName(request.path)}</span>
          </div>
          <pre>{result}</pre>
          <div className="inline-edit-row inline-edit-end">
            <Button variant="ghost" onClick={cancel}>
              {t('editor.inlineEdit.reject')}
            </Button>
            <Button variant="primary" data-first onClick={apply}>
              {t('editor.inlineEdit.apply')}
            </Button>
          </div>
        </>
      )}
    </div>
  )
}
