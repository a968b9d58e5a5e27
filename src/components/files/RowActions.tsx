/*
 * Draws the buttons for one entry of the tree from a table of actions, leaving out those meant for
 * the other type of entry. A click hands the entry, the tree state and the translator to the
 * action. Opening, revealing, creating and renaming go through the tree that is passed in, while
 * copying and deleting use the clipboard and the store directly.
 */
import {
  Copy,
  FilePlus,
  FolderPlus,
  LocateFixed,
  type LucideIcon,
  PencilLine,
  SquareArrowOutUpRight,
  Trash2,
} from 'lucide-react'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { useT } from '../../hooks/useT.ts'
import type { Translate } from '../../i18n/translator.ts'
import { copyText } from '../../lib/clipboard.ts'
import { confirmed } from '../../lib/confirm.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import type { FileTreeState } from './useFileTree.ts'

/**
 * The state of useFileTree plus the one callback that comes from outside it.
 */
interface Tree extends FileTreeState {
  onOpenPath: (path: string) => void
}

interface RowAction {
  label: string
  icon: LucideIcon
  /** Left out: for folders and files. */
  only?: TreeEntry['type']
  /**
   * The result is dropped by the caller, so an action may be asynchronous or return nothing.
   */
  run(entry: TreeEntry, tree: Tree, t: Translate): unknown
}

/**
 * The order here is the order of the buttons, and each label is also the React key, so it must be
 * unique.
 */
const ACTIONS: readonly RowAction[] = [
  {
    label: 'pf.open',
    icon: SquareArrowOutUpRight,
    only: 'file',
    run: ({ path }, { onOpenPath }) => onOpenPath(path),
  },
  { label: 'pf.copyPath', icon: Copy, run: ({ path }, _, t) => copyPath(path, t) },
  { label: 'pf.reveal', icon: LocateFixed, run: ({ path }, { reveal }) => reveal(path) },
  {
    label: 'ws.newFile',
    icon: FilePlus,
    only: 'dir',
    // Nothing is created yet: this notes the folder and the kind, and layOut then keeps a row free
    // for the name.
    run: ({ path }, { change }) => change({ creating: { mode: 'file', dir: path } }),
  },
  {
    label: 'ws.newFolder',
    icon: FolderPlus,
    only: 'dir',
    run: ({ path }, { change }) => change({ creating: { mode: 'dir', dir: path } }),
  },
  { label: 'ws.rename', icon: PencilLine, run: ({ path }, { change }) => change({ renaming: path }) },
  { label: 'ws.delete', icon: Trash2, run: ({ path }, _, t) => remove(path, t) },
]

/** What can be done with an entry of the tree. */
export function RowActions({ entry, tree }: { entry: TreeEntry; tree: Tree }) {
  const t = useT()
  return (
    <span className="tree-actions">
      {ACTIONS.filter(({ only }) => !only || only === entry.type).map(({ label, icon: Icon, run }) => (
        <IconButton
          key={label}
          aria-label={t(label)}
          title={t(label)}
          onClick={(event) => {
            // Without this the click would go on to the elements around the buttons and count as a
            // click there too.
            event.stopPropagation()
            void run(entry, tree, t)
          }}
        >
          <Icon size={13} aria-hidden />
        </IconButton>
      ))}
    </span>
  )
}

async function copyPath(path: string, t: Translate): Promise<void> {
  const isCopied = await copyText(path)
  // When copying fails, the notice shows the path itself, so it can still be read.
  useAppStore.getState().notify(isCopied ? t('pf.copied') : path)
}

function remove(path: string, t: Translate): void {
  // The path is part of the question, and without a yes the store is not called.
  if (confirmed(`${t('ws.confirmDelete')}\n\n${path}`)) void useAppStore.getState().deleteEntry(path)
}
