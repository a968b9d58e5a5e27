/*
 * Draws one conversation as a row: its title, a line of facts, a stamp for its state and the time
 * since its last change. The row keeps no state of its own. Its parent says through the props
 * whether it is active or being renamed, and hears of clicks and new titles through the callbacks.
 * While it is renamed, a text field takes the place of the title button and the action buttons go
 * away. When the field closes, an effect gives the focus back to the title button, so that the
 * keyboard can go on from the same row.
 */
import { useEffect, useRef } from 'react'
import type { SessionMeta } from '../../../../shared/session.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { formatTokens } from '../../../lib/format/tokens.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { InlineNameInput } from '../../files/InlineNameInput.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { SESSION_ACTIONS, type SessionAction } from './actions.ts'
import type { SessionState } from './groups.ts'

interface SessionRowProps {
  session: SessionMeta
  state: SessionState
  now: number
  /** Pointer or focus is on it: only then it has its buttons. */
  isActive: boolean
  isRenaming: boolean
  onOpen: () => void
  onAction: (action: SessionAction) => void
  /** With another title, or with none when the user gives it up. */
  onRenamed: (title?: string) => void
}

/**
 * The row looks up its stamp by state, so each SessionState needs an entry here. `as const` keeps
 * the tones as literal types rather than plain strings.
 */
const STAMPS = {
  run: { label: 'sess.st.run', hint: 'sess.running', tone: 'acc' },
  idle: { label: 'sess.st.idle', hint: 'sess.st.idleHint', tone: 'warn' },
  done: { label: 'sess.st.done', hint: 'sess.done', tone: 'default' },
  empty: { label: 'sess.st.empty', hint: 'sess.empty', tone: 'default' },
} as const

/** A click anywhere in the row opens the conversation: its button lies under the others. */
export function SessionRow({ session, state, now, isActive, isRenaming, ...on }: SessionRowProps) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // A conversation without a title shows its id, so the button still has text to click. The field
  // for renaming gets the bare title instead, and starts empty in that case.
  const title = session.title || session.id
  const { label, hint, tone } = STAMPS[state]
  const opener = useFocusAfter(isRenaming)
  return (
    <div className={classes('item-row session', `is-${state}`)}>
      <div className="item-texts">
        {isRenaming ? (
          <InlineNameInput
            initial={session.title}
            selectAll
            commitOnBlur
            onCommit={on.onRenamed}
            onCancel={on.onRenamed}
          />
        ) : (
          <button
            ref={opener}
            type="button"
            dir="auto"
            className="item-open"
            title={title}
            onClick={on.onOpen}
          >
            {title}
          </button>
        )}
        <SessionFacts session={session} />
      </div>
      <div className="item-end">
        <Stamp tone={tone} title={t(hint)}>
          {t(label)}
        </Stamp>
        <time title={isActive ? new Date(session.updatedAt).toLocaleString(language) : undefined}>
          {digits(shortTimeAgo(session.updatedAt, language, now))}
        </time>
      </div>
      {isActive && !isRenaming && (
        <div className="item-actions">
          {SESSION_ACTIONS.map((action) => (
            <IconButton
              key={action.label}
              aria-label={t(action.label)}
              title={t(action.label)}
              onClick={() => on.onAction(action)}
            >
              <action.icon size={14} aria-hidden />
            </IconButton>
          ))}
        </div>
      )}
    </div>
  )
}

/** "12 messages · 33.0k · $0.10 · gpt-5.5 · shop" */
function SessionFacts({ session }: { session: SessionMeta }) {
  const t = useT()
  const digits = useNumerals()
  const { messageCount, totalTokens, totalCostUsd, model, workspace } = session
  // A fact that doesn't apply becomes false, undefined or an empty string, and the filter drops it
  // before the separators are set. With a cost of 0 and no workspace, three facts are left and two
  // dots between them.
  const facts = [
    digits(`${messageCount} ${t('sess.messages')}`),
    digits(formatTokens(totalTokens)),
    totalCostUsd > 0 && digits(`$${totalCostUsd.toFixed(2)}`),
    model && leafName(model),
    workspace && leafName(workspace),
  ].filter((fact) => typeof fact === 'string' && fact !== '')
  return (
    <span dir="ltr" title={[model, workspace].filter(Boolean).join(' · ')}>
      {facts.map((fact, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each fact has its place
        <span key={at}>
          {at > 0 && ' · '}
          <bdi>{fact}</bdi>
        </span>
      ))}
    </span>
  )
}

/** Where the focus goes on from when the field of the title is gone, and has left it nowhere. */
function useFocusAfter(isRenaming: boolean) {
  const opener = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The cleanup below exists only while the title is being edited. It runs after the commit that
    // takes the field away, when the ref already holds the new button.
    if (!isRenaming) return undefined
    return () => {
      // Removing the focused field leaves the body as the active element. If the user has ended
      // the edit by clicking something else, that element has the focus, and it is not taken away.
      if (document.activeElement === document.body) opener.current?.focus({ preventScroll: true })
    }
  }, [isRenaming])
  return opener
}
