/*
 * Lets the user judge an answer by one of two thumbs and sends the verdict over the bridge with a
 * note. A thumb only opens the note field; Enter in it sends, Escape closes it. After a successful
 * send the verdict is kept here, the field closes and a short confirmation appears. A recorded
 * verdict disables the other thumb.
 */
import { Check, ThumbsDown, ThumbsUp } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useT } from '../../../hooks/useT.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'

type Kind = 'praise' | 'correction'

const THUMBS = {
  praise: { Icon: ThumbsUp, tip: 'dna.fb.up', note: 'dna.fb.defaultPraise' },
  correction: { Icon: ThumbsDown, tip: 'dna.fb.down', note: 'dna.fb.defaultCorrection' },
} as const
const KINDS: readonly Kind[] = ['praise', 'correction']

/** Two thumbs and an optional note: what the user model learns from an answer. */
export function AnswerFeedback({ context }: { context: string }) {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  // Earlier feedback is found by the exact context text, so answers with the same context share
  // their verdict.
  const known = useAppStore((s) => s.dna?.feedback)?.find((entry) => entry.context === context)?.kind
  const [sent, setSent] = useState<Kind>()
  // The verdict just sent comes first, so the thumb is marked without waiting for the store. A
  // stored kind other than the two counts as none.
  const recorded = sent ?? KINDS.find((kind) => kind === known)
  const [open, setOpen] = useState<Kind>()
  const [note, setNote] = useState('')
  const [isSending, setSending] = useState(false)
  const [justSent, flash] = useFlash<true>(1600)

  const close = () => {
    setOpen(undefined)
    setNote('')
  }
  const send = async (kind: Kind) => {
    setSending(true)
    // A blank note is replaced by a default text that quotes the answer; a written one goes out
    // trimmed and without the quote.
    const said = note.trim() || t(THUMBS[kind].note) + quoted(context)
    const answer = await bridgeCall('dnaFeedback', kind, said, context)
    setSending(false)
    // Leaves the field open with its note, so that Enter can try again.
    if (!answer?.ok) return notify(t('dna.fb.failed'))
    setSent(kind)
    flash(true)
    close()
    notify(t('dna.fb.sent'))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter accepts the characters and must not send the note.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' && open && !isSending) void send(open)
  }
  // Escape also ends a run: here it only closes the note.
  useKeyLayer(open !== undefined, ({ key, isComposing }) => {
    // Undefined leaves the key to others. During composition Escape belongs to the input method.
    if (key !== 'Escape' || isComposing) return undefined
    close()
    return 'take'
  })
  return (
    <span className={open || justSent ? 'feedback is-open' : 'feedback'}>
      {KINDS.map((kind) => {
        const { Icon, tip } = THUMBS[kind]
        return (
          <IconButton
            key={kind}
            data-kind={kind}
            aria-pressed={open === kind || recorded === kind}
            aria-label={t(tip)}
            title={t(tip)}
            disabled={isSending || (recorded !== undefined && recorded !== kind)}
            onClick={() => setOpen(open === kind || recorded === kind ? undefined : kind)}
          >
            <Icon size={13} aria-hidden />
          </IconButton>
        )
      })}
      {open && (
        <TextInput
          ref={focus}
          className="feedback-note"
          dir="auto"
          spellCheck={false}
          aria-label={t('dna.fb.notePh')}
          placeholder={t('dna.fb.notePh')}
          value={note}
          disabled={isSending}
          onChange={(event) => setNote(event.target.value)}
          onKeyDown={onKeyDown}
        />
      )}
      {justSent && (
        <span className="feedback-sent" role="status">
          <Check size={12} aria-hidden />
          {t('dna.fb.recorded')}
        </span>
      )}
    </span>
  )
}

/**
 * Kept outside the component so that the ref stays the same function. One made anew in each render
 * would be called each time and pull the focus back.
 */
const focus = (input: HTMLInputElement | null) => input?.focus()

/**
 * Up to 60 characters are quoted whole; of 61, the first 60 and an ellipsis. An empty context adds
 * nothing.
 */
const quoted = (context: string): string =>
  context && ` — "${context.slice(0, 60)}${context.length > 60 ? '…' : ''}"`
