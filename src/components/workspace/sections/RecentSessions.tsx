/*
 * Lists sessions of the open folder as buttons that show the session again. They come from
 * `useWorkspaceSessions` already filtered and sorted by their last change, so cutting the list
 * keeps the latest ones. Each row gives the title, the age, the tokens and the number of messages.
 */
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { formatTokens } from '../../../lib/format/tokens.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { showSession } from '../../../store/conversation/showSession.ts'
import { PagesIcon } from '../../icons/index.tsx'
import { useWorkspaceSessions } from '../useWorkspaceSessions.ts'
import { Panel, type SectionHead } from './Panel.tsx'

/**
 * With 8 sessions the 3 oldest are left out, and no note says so.
 */
const SHOWN = 5

/** The way back to earlier work on this folder. */
export function RecentSessions(head: SectionHead) {
  const t = useT()
  const digits = useNumerals()
  // The age is worded in this language; `digits` then sees to its numerals.
  const language = useAppStore((s) => s.settings.language)
  const sessions = useWorkspaceSessions()
  return (
    <Panel {...head}>
      {sessions.length === 0 && <p className="hint">{t('wscc.noSessions')}</p>}
      {sessions.slice(0, SHOWN).map(({ id, title, updatedAt, totalTokens, messageCount }) => (
        <button key={id} type="button" className="ws-row" onClick={() => void showSession(id)}>
          <PagesIcon size={15} />
          <span dir="auto" title={title}>
            {title}
          </span>
          <small>
            {digits(shortTimeAgo(updatedAt, language))} · {digits(formatTokens(totalTokens || 0))}
          </small>
          <span className="chip">{digits(messageCount)}</span>
        </button>
      ))}
    </Panel>
  )
}
