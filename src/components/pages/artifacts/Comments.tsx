/*
 * Lists the remarks held in the store and lets the user add or take away one. Typed text lives in
 * local state until the form is submitted, then goes to the store through addArtifactComment, and
 * the subscription to artifactComments draws the list anew. A remark has no id, so its place in
 * the array serves as React key, as shown number and as the handle for removal.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'
import { SectionTitle } from '../../ui/marks.tsx'

/** What the user has to say about the work. The next message takes it along. */
export function Comments() {
  const t = useT()
  const digits = useNumerals()
  const comments = useAppStore((s) => s.artifactComments)
  // Read once without subscribing, since actions are only called here and need no redraw.
  const { addArtifactComment, removeArtifactComment } = useAppStore.getState()
  const [typed, setTyped] = useState('')
  return (
    <form
      className="panel"
      aria-label={t('artifacts.commentTitle')}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        // Text of blanks alone is ignored, by the same test that disables the button. What passes
        // is handed on untrimmed.
        if (!typed.trim()) return
        addArtifactComment(typed)
        setTyped('')
      }}
    >
      <SectionTitle title={t('artifacts.commentTitle')} />
      {comments.length > 0 && (
        <ol className="proof-comments">
          {comments.map((comment, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a comment is known by its place
            <li key={at}>
              <span className="sec-no">{digits(at + 1)}</span>
              <bdi>{comment}</bdi>
              <IconButton
                aria-label={t('artifacts.commentRemove')}
                title={t('artifacts.commentRemove')}
                onClick={() => removeArtifactComment(at)}
              >
                <X size={13} aria-hidden />
              </IconButton>
            </li>
          ))}
        </ol>
      )}
      <div className="proof-comment">
        <TextInput
          dir={typed ? 'auto' : undefined}
          aria-label={t('artifacts.commentTitle')}
          placeholder={t('artifacts.commentPlaceholder')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button type="submit" disabled={!typed.trim()}>
          {t('artifacts.commentAdd')}
        </Button>
      </div>
    </form>
  )
}
