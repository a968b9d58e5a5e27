/*
 * Draws the start page of an open workspace: its name and counts, a short list of files, the
 * shortcuts that apply, and buttons for a session, a folder and the chat. The counts and the
 * fallback list of files both come from the file tree in the store and follow it as it changes.
 * The recent files and the shortcuts are worked out anew whenever their component draws. Picking a
 * file hands its path to the store, which does the opening.
 */
import { ArrowLeft, FolderOpen, MessageSquare, Plus } from 'lucide-react'
import { capsOf } from '../../commands/find.ts'
import { isThere } from '../../commands/run.ts'
import type { CommandId } from '../../commands/table.ts'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { leafName, parentPath, pathRelativeTo } from '../../lib/paths.ts'
import { countTreeEntries } from '../../lib/tree.ts'
import { useAppStore } from '../../store/appStore.ts'
import { editorFileIcon, FileIcon } from '../icons/FileIcon.tsx'
import { BrandMark } from '../ui/BrandMark.tsx'
import { Button } from '../ui/Button.tsx'
import { Kbd, SectionTitle } from '../ui/marks.tsx'
import { recentIn } from './recentPaths.ts'

/**
 * Pairs of a command and the key of its label, in the order in which they are shown. The key caps
 * are looked up by the command, so a label here says only what the command does.
 */
const SHORTCUTS: readonly [CommandId, string][] = [
  ['togglePalette', 'ed.empty.kPalette'],
  ['toggleTerminal', 'ed.empty.kTerminal'],
  ['changeModel', 'ed.empty.kModel'],
]

/** Ways on, while no file is open. */
export function EditorEmptyState({ workspace }: { workspace: string }) {
  const t = useT()
  // May be undefined, in which case the button that leads back is left out.
  const toWorkspace = useViewOpener()('workspace')
  const tree = useAppStore((s) => s.fileTree)
  // Read once without a subscription, as only the actions are needed and a change in the store
  // need not redraw the page for them.
  const { newSession, openFolderDialog, toggleChat } = useAppStore.getState()
  const { files, dirs } = countTreeEntries(tree)
  return (
    <div className="editor-start">
      <div className="editor-empty">
        <header>
          <BrandMark size={40} />
          <div>
            <h2 title={workspace}>
              <bdi>{leafName(workspace)}</bdi>
            </h2>
            <p>{t('ed.empty.sub')}</p>
          </div>
        </header>
        <p className="editor-empty-counts">
          <span>
            {t('ed.empty.files', null, { n: files })} · {t('ed.empty.folders', null, { n: dirs })}
          </span>
          {toWorkspace && (
            <Button variant="ghost" onClick={toWorkspace}>
              <ArrowLeft size={13} className="points" aria-hidden />
              {t('ed.back')}
            </Button>
          )}
        </p>
        <RecentFiles workspace={workspace} />
        <Shortcuts />
        <footer>
          <Button variant="primary" onClick={() => void newSession()}>
            <Plus size={14} aria-hidden />
            {t('chat.new')}
          </Button>
          <Button onClick={() => void openFolderDialog()}>
            <FolderOpen size={14} aria-hidden />
            {t('welcome.open')}
          </Button>
          <Button onClick={toggleChat}>
            <MessageSquare size={14} aria-hidden />
            {t('palette.toggleChat')}
          </Button>
        </footer>
      </div>
    </div>
  )
}

/**
 * Lists the recent files of the workspace, or some files of its top folder when there are none, so
 * that a new workspace still offers something to open.
 */
function RecentFiles({ workspace }: { workspace: string }) {
  const t = useT()
  const tree = useAppStore((s) => s.fileTree)
  const openFile = useAppStore((s) => s.openFile)
  const recent = recentIn(workspace)
  // The tree may be null before it is there, which gives an empty list. Only direct children
  // count: with two folders and seven files at the top, the first five of the files are taken and
  // nothing inside the folders is.
  const first = (tree?.children ?? []).filter(({ type }) => type === 'file').slice(0, 5)
  // The two sources are not mixed: a single recent file is enough to leave out the files of the
  // tree.
  const shown = recent.length > 0 ? recent : first.map(({ path }) => path)
  return (
    <section className="aurora-panel" aria-label={t('ed.empty.recent')}>
      <SectionTitle title={t('ed.empty.recent')} />
      {shown.length === 0 && <p className="hint">{t('ed.empty.noRecent')}</p>}
      <ul>
        {shown.map((path) => (
          <li key={path}>
            <button type="button" className="menu-item" title={path} onClick={() => void openFile(path)}>
              <FileIcon name={leafName(path)} look={editorFileIcon} />
              <bdi>{leafName(path)}</bdi>
              <small dir="ltr">{parentPath(pathRelativeTo(path, workspace))}</small>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}

function Shortcuts() {
  const t = useT()
  // A snapshot for the test below. Without a subscription, a later change in the store does not by
  // itself bring a shortcut in or take it out.
  const store = useAppStore.getState()
  const shown = SHORTCUTS.filter(([id]) => isThere(id, store))
  // The whole section goes, title included, when none of the commands is there.
  if (shown.length === 0) return null
  return (
    <section className="aurora-panel" aria-label={t('ed.empty.shortcuts')}>
      <SectionTitle title={t('ed.empty.shortcuts')} />
      <dl>
        {shown.map(([id, label]) => (
          <div key={id}>
            <dt>{t(label)}</dt>
            <dd>
              <Kbd>{capsOf(id)}</Kbd>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
