/*
 * Lays out a suggestion with an icon, a text, an accept button and a cross to dismiss it. What
 * accepting and dismissing do is up to the caller; the card only hides itself while the accepted
 * work is pending.
 */
import { X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button, IconButton } from '../../ui/Button.tsx'

interface SuggestionCardProps {
  icon: ReactNode
  title: string
  body: string
  hint?: string
  accept: string
  /** The card is away while this works. */
  onAccept: () => Promise<void>
  dismiss: string
  onDismiss: () => void
}

/** Something that the program has noticed, and one click that makes use of it. */
export function SuggestionCard(props: SuggestionCardProps) {
  const { icon, title, body, hint, accept, onAccept, dismiss, onDismiss } = props
  const [isBusy, setBusy] = useState(false)
  // Drawing nothing keeps the component mounted, so its state survives and the card can return. It
  // also leaves no button for a second click.
  if (isBusy) return null
  return (
    <aside role="status" className="suggestion">
      <header className="dock-line">
        {icon}
        <b className="dock-text">{title}</b>
        <IconButton aria-label={dismiss} title={dismiss} onClick={onDismiss}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      <p dir="auto">{body}</p>
      <Button
        onClick={async () => {
          // Set before the work begins. If the caller has removed the suggestion by the end, the
          // card is gone; if not, the last step shows it again.
          setBusy(true)
          await onAccept()
          setBusy(false)
        }}
      >
        {accept}
      </Button>
      {hint && <p className="hint">{hint}</p>}
    </aside>
  )
}
