/*
 * Lists recent activity in a section panel whose head carries a refresh button. Files that git
 * reports as changed take precedence; sessions are drawn when there are none. File rows can be
 * clicked and lead to the file or folder, while session rows are plain text.
 */
import { RefreshCw } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { sendWindowEvent } from '../../../lib/windowEvents.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { changeTone } from '../../git/tones.ts'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { useWorkspaceSessions } from '../useWorkspaceSessions.ts'
import { Panel, type SectionHead } from './Panel.tsx'

const CHANGES = 6
const SESSIONS = 3

/** What has changed last: files, else conversations. */
export function Activity(head: SectionHead) {
  const t = useT()
  const loading = useAppStore((s) => s.treeLoading)
  const refreshTree = useAppStore((s) => s.refreshTree)
  const refresh = (
    <IconButton aria-label={t('ws.refresh')} title={t('ws.refresh')} onClick={() => void refreshTree()}>
      <RefreshCw size={13} className={classes(loading && 'turning')} aria-hidden />
    </IconButton>
  )
  return (
    <Panel {...head} controls={refresh}>
      <Latest />
    </Panel>
  )
}

function Latest() {
  const t = useT()
  const language = useAppStore((s) => s.settings.language)
  // Undefined without git state; the length check below treats that like an empty list.
  const changed = useAppStore((s) => s.git?.changed)
  const sessions = useWorkspaceSessions()
  if (changed?.length) {
    return changed.slice(0, CHANGES).map(({ path, status }) => (
      <button key={path} type="button" className="ws-row" title={path} onClick={() => openChange(path)}>
        <Stamp tone={changeTone(status)} dir="ltr">
          {status}
        </Stamp>
        <code dir="ltr">{path}</code>
      </button>
    ))
  }
  if (sessions.length === 0) return <p className="hint">{t('wscc.noActivity')}</p>
  // Takes the first three as they come, so the order is up to the hook.
  return sessions.slice(0, SESSIONS).map(({ id, title, updatedAt }) => (
    <div key={id} className="ws-row">
      <i className="dot" />
      <span dir="auto" title={title}>
        {title}
      </span>
      <time>{shortTimeAgo(updatedAt, language)}</time>
    </div>
  ))
}

/** Of a folder that git does not know yet, it names no files. */
function openChange(path: string): void {
  const { workspace, openFile } = useAppStore.getState()
  // Joins git's relative path to the folder and collapses doubled slashes: a workspace of '/' with
  // 'src/a.ts' gives '//src/a.ts', then '/src/a.ts'.
  const full = `${workspace}/${path}`.replace(/\/+/g, '/')
  // A trailing slash marks a folder, which can't be opened as a file. In '/work', 'docs/' is
  // revealed as '/work/docs', its last slash cut off.
  if (path.endsWith('/')) sendWindowEvent('varova:files-reveal', { path: full.slice(0, -1) })
  else void openFile(full)
}
