import { type ClipboardEvent, type KeyboardEvent, useEffect } from 'react'
import { useT } from '../../hooks/useT.ts'
import { isWriting } from '../../lib/typing.ts'
import { useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { appendToDraft, setDraftText, useDraft } from '../../store/conversation/draft.ts'
import { attachFiles } from './attach/attachFiles.ts'
import { focusEnd, focusField, setField } from './field.ts'
import { sendDraft, steerWithDraft, stopRun, unansweredPrompt } from './send.ts'

export function ComposerInput() {
  const t = useT()
  const text = useDraft((s) => s.text)
  const running = useAppStore((s) => s.running)
  const hint = isolateMarks(t(running ? 'chat.runHint' : 'chat.placeholder'))
  const insert = useAppStore((s) => s.composerInsert)
  const sessionId = useAppStore((s) => s.session?.id)
  const isAsked = useAppStore((s) => s.pendingApproval !== null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each conversation that opens is there to be written in
  useEffect(() => {
    const isElsewhere = isWriting(document.activeElement) || document.querySelector('[data-modal-open]')
    if (!isElsewhere) focusField()
  }, [sessionId])

  useWindowEvent('varova:focus-composer', () => {
    // What lies behind a dialog can't be written in.
    if (!document.querySelector('[data-modal-open]')) focusField()
  })

  // The button that gave the answer takes the focus with it. Escape would then no longer stop the run.
  useEffect(() => {
    if (!isAsked && document.activeElement === document.body) focusField()
  }, [isAsked])

  useEffect(() => {
    if (!insert || insert.seq === useDraft.getState().takenSeq) return
    useDraft.setState({ takenSeq: insert.seq })
    if (!insert.text) return
    appendToDraft(insert.text, '\n')
    focusEnd()
  }, [insert])

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
    // An input method uses the same keys to choose what is written.
    if (event.nativeEvent.isComposing) return
    const act = actionOf(event, running)
    if (!act) return
    event.preventDefault()
    void act()
  }

  function onPaste(event: ClipboardEvent): void {
    const images = [...event.clipboardData.files].filter((file) => file.type.startsWith('image/'))
    if (images.length === 0) return
    event.preventDefault()
    void attachFiles(images)
  }

  return (
    <textarea
      ref={setField}
      className="composer-input"
      rows={1}
      // Empty, it goes the way of the page, with its placeholder.
      dir={text ? 'auto' : undefined}
      value={text}
      placeholder={hint}
      aria-label={hint}
      aria-autocomplete="list"
      onChange={(event) => setDraftText(event.target.value)}
      onKeyDown={onKeyDown}
      onPaste={onPaste}
    />
  )
}

/** Between Arabic words, "@" and "/" would go to the wrong end of theirs. */
const isolateMarks = (text: string): string =>
  /\p{Script=Arabic}/u.test(text) ? text.replace(/[@/]/g, (mark) => `\u200f${mark}\u200f`) : text

/** What a key does besides writing. */
function actionOf({ key, shiftKey }: KeyboardEvent, running: boolean): (() => unknown) | null {
  const { text, images } = useDraft.getState()
  if (key === 'Enter' && !shiftKey) return sendDraft
  if (key === 'Enter' && running) return steerWithDraft
  if (key === 'Escape' && running && !text) return stopRun
  if (key === 'ArrowUp' && !running && !text && images.length === 0) {
    const prompt = unansweredPrompt(useAppStore.getState().session?.messages ?? [])
    return prompt === undefined ? null : () => setDraftText(prompt)
  }
  return null
}
