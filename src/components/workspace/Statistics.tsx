/*
 * Derives four figures from the file tree and the workspace's sessions and sets them out as a
 * definition list. Counts are formatted first and run through digits afterwards, so formatting
 * deals with plain numbers.
 */
import { useMemo } from 'react'
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { shortTimeAgo } from '../../lib/format/relativeTime.ts'
import { formatTokens } from '../../lib/format/tokens.ts'
import { countFiles } from '../../lib/tree.ts'
import { useAppStore } from '../../store/appStore.ts'
import { useWorkspaceSessions } from './useWorkspaceSessions.ts'

/** The project in four figures. */
export function Statistics() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const tree = useAppStore((s) => s.fileTree)
  const sessions = useWorkspaceSessions()
  // Counted again when the tree object is replaced, not on each redraw.
  const files = useMemo(() => countFiles(tree), [tree])
  // A missing count adds 0, as one undefined would turn the sum into NaN: 1200, undefined and 300
  // give 1500.
  const tokens = sessions.reduce((sum, { totalTokens }) => sum + (totalTokens || 0), 0)
  // Relies on the hook listing the newest session first; without sessions it is undefined and the
  // figure says "never".
  const [latest] = sessions
  const figures = [
    ['wscc.files', digits(files.toLocaleString('en'))],
    ['wscc.sessionsCount', digits(sessions.length.toLocaleString('en'))],
    ['wscc.tokens', digits(formatTokens(tokens))],
    ['wscc.lastActivity', latest ? digits(shortTimeAgo(latest.updatedAt, language)) : t('wscc.never')],
  ] as const
  return (
    <dl
      className="aurora-panel ws-figures"
      aria-label={text({ en: 'Workspace statistics', ar: 'إحصاءات مساحة العمل' })}
    >
      {figures.map(([label, value]) => (
        <div key={label} title={t(label)}>
          <dt>{t(label)}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
