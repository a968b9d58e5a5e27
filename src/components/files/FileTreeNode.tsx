/*
 * Draws the rows of the file tree recursively, each folder's open content in a group below its
 * row. The function windowed decides which rows are really drawn, and a gap as high as the missing
 * ones stands in for the others, so the scroll height holds. What rows must agree on, such as
 * renaming, creating, the active folder and the roving focus, comes through FileTreeContext and is
 * altered with its change and open. A row keeps only pointer and focus to itself, and leaves
 * creating and renaming to the store.
 */
import { ChevronRight, Folder, FolderOpen } from 'lucide-react'
import { createContext, type KeyboardEvent, use, useState } from 'react'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { useT } from '../../hooks/useT.ts'
import { parentPath, pathRelativeTo } from '../../lib/paths.ts'
import { focusParentItem, moveTreeFocus } from '../../lib/treeFocus.ts'
import { useAppStore } from '../../store/appStore.ts'
import { FileIcon } from '../icons/FileIcon.tsx'
import { isRightToLeft } from '../ui/arrowKeys.ts'
import { classes } from '../ui/classes.ts'
import { gitStatusBadge } from './gitBadge.ts'
import { InlineNameInput } from './InlineNameInput.tsx'
import { RowActions } from './RowActions.tsx'
import type { FileTreeState } from './useFileTree.ts'
import { type Span, type TreeRow, windowed } from './windowed.ts'

/**
 * Rows and guide lines both reckon with these two numbers and so stay aligned. At depth 2 a row's
 * content begins at 8 + 2 * 14 = 36 pixels, and its guides stand at 8 and 22.
 */
const INDENT_PX = 14
const INSET_PX = 8

/** What all rows of a tree know. */
interface FileTreeContextValue extends FileTreeState {
  /** The path of the project. */
  root: string
  /** The status of each changed file, by its path from there. */
  marks: ReadonlyMap<string, string>
  seen: readonly Span[]
  /**
   * The one row that Tab can reach: it gets tabIndex 0 and the others -1, and the arrow keys move
   * on from there.
   */
  stop: TreeRow | undefined
  onOpenPath: (path: string) => void
}

export const FileTreeContext = createContext<FileTreeContextValue | null>(null)

function useTree(): FileTreeContextValue {
  const tree = use(FileTreeContext)
  // The context defaults to null, so a missing provider shows up here and not as a puzzling error
  // further down.
  if (!tree) throw new Error('A row stands outside a tree.')
  return tree
}

/** Of these rows, those that are seen. */
export const FileTreeRows = ({ rows }: { rows: readonly TreeRow[] }) =>
  windowed(rows, useTree().seen).map((piece) =>
    'gap' in piece ? (
      <div key={piece.at} role="presentation" style={{ blockSize: `calc(${piece.gap} * var(--row))` }} />
    ) : (
      <FileTreeNode key={piece.entry.path} row={piece} />
    ),
  )

/** A row, and below it what is open in it. */
function FileTreeNode({ row }: { row: TreeRow }) {
  const tree = useTree()
  const createEntry = useAppStore((s) => s.createEntry)
  const { entry, depth, inside } = row
  const { creating, change } = tree
  return (
    <>
      <Row row={row} tree={tree} />
      {creating?.dir === entry.path && (
        <div className="tree-row" style={rowStyle(depth + 1)}>
          <Guides depth={depth + 1} />
          <span className="tree-twist" />
          {creating.mode === 'dir' ? <FolderGlyph /> : <FileIcon name="" />}
          <InlineNameInput
            onCancel={() => change({ creating: null })}
            onCommit={(name) => {
              // The field closes at once, whatever comes of createEntry, which is not awaited. The
              // mode can still be read afterwards, because creating is the value from this render.
              change({ creating: null })
              if (creating.mode === 'dir') tree.open(entry.path)
              void createEntry(creating.mode, entry.path, name)
            }}
          />
        </div>
      )}
      {inside && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset groups fields, not rows
        <div role="group">
          <FileTreeRows rows={inside} />
        </div>
      )}
    </>
  )
}

const rowStyle = (depth: number) => ({
  blockSize: 'var(--row)',
  paddingInlineStart: INSET_PX + depth * INDENT_PX,
})

function Row({ row: { entry, depth, inside }, tree }: { row: TreeRow; tree: FileTreeContextValue }) {
  const { path, type, name } = entry
  const isDir = type === 'dir'
  // The comparison is made inside the selector, so a change of tab renders only the row that loses
  // the mark and the one that gains it.
  const isActiveFile = useAppStore((s) => s.activeTab === path)
  const renameEntry = useAppStore((s) => s.renameEntry)
  // Buttons in every row would cost more than all the rest of it.
  const [isPointedAt, setPointedAt] = useState(false)
  // True while the focus is on the row or on anything inside it. On blur, the row asks whether the
  // focus went to one of its own elements; without that, the action buttons would vanish when Tab
  // moves onto them.
  const [hasFocus, setFocus] = useState(false)
  const isRenaming = tree.renaming === path
  // Folders and files are selected separately, one by activeDir and the other by the active tab,
  // so one of each can be marked at the same time.
  const isSelected = isDir ? tree.activeDir === path : isActiveFile

  const choose = () => {
    // Clicks in the name field bubble up to the row, and must not open or close anything.
    if (isRenaming) return
    if (isDir) {
      // A closed folder has null for inside, while an open one has a list, which counts as true
      // even when empty. So this opens what is closed and closes what is open.
      tree.open(path, !inside)
      tree.change({ activeDir: path, currentDir: path })
    } else {
      // Opening a file drops a half-named new entry, and makes the file's folder the current one.
      tree.change({ creating: null, currentDir: parentPath(path) })
      tree.onOpenPath(path)
    }
  }
  const rename = (to: string) => {
    tree.change({ renaming: null })
    // The field also commits when it loses focus, so merely leaving it ends here without a call to
    // the store.
    if (to === name) return
    // A folder that was open stays so under its new name.
    if (inside) tree.open(`${parentPath(path)}/${to}`)
    void renameEntry(path, to)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const self = event.currentTarget
    // Keys from the name field and the action buttons bubble up too. Without this check, a space
    // typed into a name would be swallowed.
    if (event.target !== self) return
    const setRoving = (to: string) => tree.change({ roving: to })
    // From right to left the tree is mirrored, so the left arrow leads into a folder and the right
    // one out of it.
    const [open, close] = isRightToLeft(self) ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft']
    // The order of the branches matters for the closing arrow: on an open folder it closes it, and
    // only on a closed one or a file does it go to the parent. The opening arrow on an open folder
    // does nothing, but still counts as handled.
    if (event.key === 'ArrowDown') moveTreeFocus(self, 1, setRoving)
    else if (event.key === 'ArrowUp') moveTreeFocus(self, -1, setRoving)
    else if (event.key === 'Enter' || event.key === ' ') choose()
    else if (event.key === open && isDir) !inside && choose()
    else if (event.key === close && inside) tree.open(path, false)
    else if (event.key === close) focusParentItem(self, setRoving)
    else return
    // Only handled keys get here, as the last branch returns. It keeps arrows and space from
    // scrolling the panel as well.
    event.preventDefault()
  }
  return (
    <div
      role="treeitem"
      tabIndex={tree.stop?.entry.path === path ? 0 : -1}
      aria-level={depth + 1}
      aria-expanded={isDir ? inside !== null : undefined}
      aria-selected={isSelected}
      data-path={path}
      className={classes(
        'tree-row',
        isSelected && (isDir ? 'is-chosen' : 'is-active'),
        tree.revealed?.path === path && 'is-revealed',
      )}
      style={rowStyle(depth)}
      onClick={choose}
      onKeyDown={onKeyDown}
      onPointerOver={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onFocus={() => {
        setFocus(true)
        // Focus events bubble in React, so the row becomes the roving one whether it was reached
        // by key or click, or through a button inside it.
        tree.change({ roving: path })
      }}
      onBlur={({ currentTarget, relatedTarget }) => setFocus(currentTarget.contains(relatedTarget))}
    >
      <Guides depth={depth} isBranch={inside !== null} />
      <span className="tree-twist">
        {isDir && <ChevronRight size={12} className={classes('points', inside && 'is-open')} aria-hidden />}
      </span>
      {isDir ? <FolderGlyph isOpen={inside !== null} /> : <FileIcon name={name} />}
      {isRenaming ? (
        <InlineNameInput
          initial={name}
          selectAll
          commitOnBlur
          onCommit={rename}
          onCancel={() => tree.change({ renaming: null })}
        />
      ) : (
        <>
          <Label path={pathRelativeTo(path, tree.root)} />
          {!isDir && <Badge status={tree.marks.get(keyOf(entry, tree.root))} />}
          {(isPointedAt || hasFocus) && <RowActions entry={entry} tree={tree} />}
        </>
      )}
    </div>
  )
}

/** Git writes paths with "/" everywhere. */
const keyOf = ({ path }: TreeEntry, root: string): string => pathRelativeTo(path, root).replaceAll('\\', '/')

function FolderGlyph({ isOpen = false }: { isOpen?: boolean }) {
  const Icon = isOpen ? FolderOpen : Folder
  return <Icon size={14} strokeWidth={1.7} className="tree-folder" aria-hidden />
}

/** The way from the project gives way to the name where there is little room. */
function Label({ path }: { path: string }) {
  // Index at which the name begins, with either separator. In "src/lib/a.ts" the last one is at 7,
  // so the name starts at 8; without a separator, -1 + 1 gives 0 and the first part stays empty.
  const name = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1
  return (
    <span className="tree-label" dir="ltr">
      <span>{path.slice(0, name)}</span>
      <span>{path.slice(name)}</span>
    </span>
  )
}

function Badge({ status }: { status: string | undefined }) {
  const t = useT()
  // A file without an entry in marks has no status and gets no badge.
  if (!status) return null
  const { letter, tone, label } = gitStatusBadge(status)
  return (
    <span
      role="img"
      className="tree-badge"
      style={{ color: `var(${tone})` }}
      title={t(label)}
      aria-label={t(label)}
    >
      {letter}
    </span>
  )
}

/** One line for each folder above. That of an open folder begins at its middle, and runs down to what is in it. */
const Guides = ({ depth, isBranch = false }: { depth: number; isBranch?: boolean }) =>
  Array.from({ length: depth }, (_, level) => (
    <i
      // biome-ignore lint/suspicious/noArrayIndexKey: the level is all that tells them apart
      key={level}
      className={classes('tree-guide', isBranch && level === depth - 1 && 'is-branch')}
      style={{ insetInlineStart: INSET_PX + level * INDENT_PX }}
      aria-hidden
    />
  ))
