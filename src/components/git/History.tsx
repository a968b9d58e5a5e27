/*
 * Draws the commits its parent has loaded, one row each, with the full hash, author and date in
 * the tooltip. It holds no data of its own: the refresh button runs the parent's load again, which
 * also renews the subjects the commit area works with.
 */
import { RefreshCw } from 'lucide-react'
import type { GitLogEntry } from '../../../shared/workspace/git.ts'
import type { Loaded } from '../../hooks/useLoad.ts'
import { useT } from '../../hooks/useT.ts'
import { ItemList } from '../pages/kit/ItemList.tsx'
import { IconButton } from '../ui/Button.tsx'
import { SectionTitle } from '../ui/marks.tsx'

/**
 * Shortens what the row shows and nothing else. The key and the tooltip keep the whole hash, since
 * two short ones could be the same.
 */
const HASH_SHOWN = 7

/** The last commits. */
export function History({ commits }: { commits: Loaded<GitLogEntry[]> }) {
  const t = useT()
  return (
    <section aria-label={t('git.history')} className="git-section">
      <SectionTitle no="03" title={t('git.history')}>
        <IconButton
          aria-label={`${t('ws.refresh')} — ${t('git.history')}`}
          title={t('ws.refresh')}
          onClick={commits.reload}
        >
          <RefreshCw size={13} aria-hidden />
        </IconButton>
      </SectionTitle>
      <ItemList of={commits} empty={t('git.historyEmpty')}>
        {({ hash, author, date, message }) => (
          <li key={hash} className="git-row" title={`${hash} · ${author} · ${date}`}>
            <code className="git-hash" dir="ltr">
              {hash.slice(0, HASH_SHOWN)}
            </code>
            <bdi className="git-name">{message}</bdi>
            <span className="spacer" />
            <bdi className="git-author">{author}</bdi>
          </li>
        )}
      </ItemList>
    </section>
  )
}
