/*
 * Lays out the workspace page: a header with actions, then the figures, the file tree and the
 * further sections while a folder is open, and the content search below in either case. One
 * pending new entry is shared by the header buttons, a window event and the file tree. Opening and
 * refreshing go to the store, and the page redraws from the state it selects there.
 */
import './texts.ts'
import { FilePlus, FolderPlus, RefreshCw } from 'lucide-react'
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { FileTree } from '../files/FileTree.tsx'
import { type NewEntry, useNewEntry } from '../files/newEntry.ts'
import { OpenFolderIcon } from '../icons/index.tsx'
import { PanelHeader } from '../pages/kit/PanelHeader.tsx'
import { IconButton } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { Stamp } from '../ui/marks.tsx'
import { ContentSearch } from './ContentSearch.tsx'
import { Statistics } from './Statistics.tsx'
import { SECTIONS } from './sections/index.ts'

/** The open folder at a glance: its files, what has happened in it, and what can be done next. */
export function WorkspacePanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  const loading = useAppStore((s) => s.treeLoading)
  // Read without subscribing, which suits actions; what is drawn has to come through useAppStore,
  // or the page would miss its changes.
  const { openFolderDialog, refreshTree } = useAppStore.getState()
  // Held here and not inside FileTree, because the header buttons must start an entry too and show
  // which mode is on.
  const entry = useNewEntry()
  // Lets code elsewhere start an entry in a given folder; the header buttons pass a mode alone.
  useWindowEvent('varova:files-create', ({ mode, dir }) => entry.start(mode, dir))

  // Makes both create buttons, so they share the toggle behaviour and are disabled alike without a
  // folder. The label is a key, used for the tooltip and the accessible name.
  const createButton = (label: string, Icon: typeof FilePlus, mode: NewEntry['createMode']) => {
    // Pressing the lit button sends null in place of its mode. With 'file' on, the folder button
    // is unlit, so pressing it sends 'dir' and switches over directly.
    const isOn = entry.createMode === mode
    return (
      <IconButton
        active={isOn}
        aria-pressed={isOn}
        aria-label={t(label)}
        title={t(label)}
        disabled={!workspace}
        onClick={() => entry.start(isOn ? null : mode)}
      >
        <Icon size={16} aria-hidden />
      </IconButton>
    )
  }
  // The workspace path doubles as the sign of an open folder. While it is empty, the title falls
  // back to a fixed text, and the figures, tree and sections are not mounted, so their hooks don't
  // run either.
  return (
    <div className="page ws-page">
      <PanelHeader
        eyebrow={text({ en: '01 / WORKSPACE', ar: '٠١ / مساحة العمل' })}
        title={workspace ? leafName(workspace) : t('ws.noWorkspace')}
        description={text({
          en: 'Your files, sessions and agent activity — all in one place.',
          ar: 'ملفاتك وجلساتك ونشاط الوكيل — كلها في مكان واحد.',
        })}
        meta={workspace && <FolderState />}
        actions={
          <>
            {createButton('ws.newFile', FilePlus, 'file')}
            {createButton('ws.newFolder', FolderPlus, 'dir')}
            <span className="ws-bar" />
            <IconButton
              aria-label={t('ws.openFolder')}
              title={t('ws.openFolder')}
              onClick={() => void openFolderDialog()}
            >
              <OpenFolderIcon size={16} />
            </IconButton>
            <IconButton
              aria-label={t('ws.refresh')}
              title={t('ws.refresh')}
              onClick={() => void refreshTree()}
            >
              <RefreshCw size={15} className={classes(loading && 'turning')} aria-hidden />
            </IconButton>
          </>
        }
      />
      {workspace && (
        <>
          <Statistics />
          <section id="project-files" aria-label={t('pf.title')}>
            <h3 className="eyebrow">
              {digits(text({ en: '02 / PROJECT FILES', ar: '٠٢ / ملفات المشروع' }))}
            </h3>
            <div className="aurora-panel ws-files">
              <FileTree create={entry} />
            </div>
          </section>
          {/* What a section has loaded or begun belongs to its folder. */}
          <div className="ws-sections" key={workspace}>
            {SECTIONS.map(({ no, title, Section }) => (
              <Section key={no} no={no} title={t(title)} />
            ))}
          </div>
        </>
      )}
      <ContentSearch />
    </div>
  )
}

/** Where the folder lies, and what git says of it. */
function FolderState() {
  const t = useT()
  const digits = useNumerals()
  // The panel mounts this part just while a path is set, so there is no case for an empty one
  // here.
  const workspace = useAppStore((s) => s.workspace)
  // Three outcomes: no git state gives the "no repository" stamp, an empty list of changes the
  // clean one, and a filled list a warning with its length. Three changed files put 3, in the
  // user's numerals, in place of {n}.
  const git = useAppStore((s) => s.git)
  return (
    <>
      <code className="ws-path" dir="ltr" title={workspace}>
        {workspace}
      </code>
      {git ? (
        <>
          <Stamp dir="ltr" title={`${t('sb.branch')}: ${git.branch}`}>
            {git.branch}
          </Stamp>
          {git.changed.length > 0 ? (
            <Stamp tone="warn" title={t('git.changes')}>
              {t('wscc.dirty').replace('{n}', digits(git.changed.length))}
            </Stamp>
          ) : (
            <Stamp title={t('wscc.clean')}>{t('wscc.clean')}</Stamp>
          )}
        </>
      ) : (
        <Stamp>{t('sb.noRepo')}</Stamp>
      )}
    </>
  )
}
