/*
 * Draws the file panel: filter, buttons, breadcrumb with counts, the form for a new entry, and the
 * tree. The state from useFileTree is shared by the breadcrumb, the tree and the reveal event, and
 * its currentDir decides where a new entry begins. That entry belongs either to the host or to the
 * panel itself, and the form shows while it has a createMode. The inner component has the
 * workspace path as its key, so another project starts with fresh state.
 */
import './texts.ts'
import { FilePlus, FolderPlus, RefreshCw } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { counted } from '../../../shared/base/counted.ts'
import type { FilesProps } from '../../hooks/surfaces.ts'
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { countTreeEntries } from '../../lib/tree.ts'
import { isTyping } from '../../lib/typing.ts'
import { sendWindowEvent, useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SearchField } from '../pages/kit/SearchField.tsx'
import { IconButton } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { Kbd } from '../ui/marks.tsx'
import { Breadcrumb } from './Breadcrumb.tsx'
import { CreateRow } from './CreateRow.tsx'
import { FileTreeView } from './FileTreeView.tsx'
import { type NewEntry, useNewEntry } from './newEntry.ts'
import { useFileTree } from './useFileTree.ts'

interface FileTreeProps extends Partial<FilesProps> {
  /** From a host that has its own ways to a new entry, and hears `varova:files-create`. */
  create?: NewEntry
}

/** The files of the project: found, opened, made, renamed and deleted. */
export function FileTree(props: FileTreeProps) {
  const workspace = useAppStore((s) => s.workspace)
  // Nothing of one folder holds for another.
  return <Files key={workspace} {...props} />
}

function Files({ onOpened, create }: FileTreeProps) {
  const t = useT()
  const loading = useAppStore((s) => s.treeLoading)
  // Read without subscribing. That is enough for the workspace, because another one mounts this
  // component anew.
  const { workspace, openFile, refreshTree } = useAppStore.getState()
  const [filter, setFilter] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const state = useFileTree(filter)
  // Called even when the host brings its own entry, since hooks must run in the same order in each
  // render.
  const own = useNewEntry(state.currentDir)
  const entry = create ?? own

  useWindowEvent('varova:files-reveal', ({ path }) => state.reveal(path))
  useKeyLayer(true, ({ key, target, ctrlKey, metaKey, altKey }) => {
    // With a modifier held or while someone types, "/" is not meant for the filter. Shift is not
    // checked, as some keyboard layouts need it for this character.
    if (key !== '/' || ctrlKey || metaKey || altKey || isTyping(target) || !field.current) return undefined
    field.current.focus()
    // With the old filter selected, the next letter typed replaces it.
    field.current.select()
    return 'take'
  })

  const start = (mode: 'file' | 'dir') => {
    // A host gets only the event and must start its own entry from it. Where no folder is current,
    // the workspace itself is the place.
    if (create) sendWindowEvent('varova:files-create', { mode, dir: state.currentDir ?? workspace })
    else own.start(mode)
  }
  // The buttons differ only in label, icon and action, and are all disabled without a workspace.
  // The class goes to the icon, so that on a refresh the icon turns and not the button.
  const button = (label: string, Icon: typeof FilePlus, onClick: () => void, className?: string) => (
    <IconButton aria-label={t(label)} title={t(label)} disabled={!workspace} onClick={onClick}>
      <Icon size={15} className={className} aria-hidden />
    </IconButton>
  )
  return (
    <div className="files">
      <div className="files-head">
        <div className="files-filter">
          <SearchField ref={field} value={filter} onChange={setFilter} label={t('pf.filter')} />
          {!filter && (
            <span>
              <Kbd>/</Kbd>
            </span>
          )}
        </div>
        {button('ws.newFile', FilePlus, () => start('file'))}
        {button('ws.newFolder', FolderPlus, () => start('dir'))}
        {button('ws.refresh', RefreshCw, () => void refreshTree(), classes(loading && 'turning'))}
      </div>
      <div className="files-place">
        <Breadcrumb
          root={workspace}
          currentDir={state.currentDir}
          onReveal={state.reveal}
          onReset={state.reset}
        />
        <Counts />
      </div>
      {entry.createMode && (
        <CreateRow
          entry={entry}
          onCommit={() => {
            // The new entry's name need not match the filter, which could then hide it.
            setFilter('')
            entry.commitCreate()
          }}
        />
      )}
      <FileTreeView state={state} onOpenPath={(path) => void openFile(path).then(onOpened)} />
      <p className="files-foot hint">{t('pf.hint')}</p>
    </div>
  )
}

/**
 * The forms of the plural are separated by "|", two for English and five for Arabic, and "#" marks
 * the place of the number. The first two Arabic forms say one and two in words and have no "#".
 */
const FILES = { en: '# file|# files', ar: 'ملف واحد|ملفان|# ملفات|# ملفاً|# ملف' }
const FOLDERS = { en: '# folder|# folders', ar: 'مجلد واحد|مجلدان|# مجلدات|# مجلداً|# مجلد' }

function Counts() {
  const text = useText()
  const digits = useNumerals()
  const tree = useAppStore((s) => s.fileTree)
  // Counted again only when the store holds another tree, not at each render.
  const { files, dirs } = useMemo(() => countTreeEntries(tree), [tree])
  // Must stay behind the hooks, which may not be skipped; countTreeEntries is therefore called
  // without a tree as well.
  if (!tree) return null
  return (
    <span className="files-counts">
      {counted(text(FILES), files, digits(files))} · {counted(text(FOLDERS), dirs, digits(dirs))}
    </span>
  )
}
