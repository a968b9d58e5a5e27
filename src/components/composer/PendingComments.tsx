/*
 * Shows how many comments wait in the store, with a button that clears them all at once. The
 * tooltip lists them numbered from 1, one to a line, so two comments "a" and "b" read "1. a" and
 * "2. b".
 */
import { X } from 'lucide-react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

/** What the user has noted about the agent's work. The next message takes it along. */
export function PendingComments() {
  const t = useT()
  const digits = useNumerals()
  const comments = useAppStore((s) => s.artifactComments)
  const clear = useAppStore((s) => s.clearArtifactComments)
  // With nothing noted the row is left out altogether.
  if (comments.length === 0) return null
  return (
    <p className="pending-comments" title={comments.map((text, at) => `${at + 1}. ${text}`).join('\n')}>
      <span>{t('chat.pendingComments', null, { n: digits(comments.length) })}</span>
      <button
        type="button"
        aria-label={t('chat.clearComments')}
        title={t('chat.clearComments')}
        onClick={clear}
      >
        <X size={11} aria-hidden />
      </button>
    </p>
  )
}
