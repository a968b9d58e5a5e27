import { useMemo, useState } from 'react'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { pathRelativeTo } from '../../lib/paths.ts'
import { collectDirPaths, filterTreeByName } from '../../lib/tree.ts'
import { useAppStore } from '../../store/appStore.ts'

interface TreeState {
  opened: ReadonlySet<string>
  /** The query that the folders were opened for; null before there was a tree. */
  openedFor: string | null
  /** The folder that the breadcrumb names, and that new entries go to. Null for the project itself. */
  currentDir: string | null
  /** The folder that was chosen last. */
  activeDir: string | null
  /** The row that Tab reaches. */
  roving: string | null
  /** The row that was looked for; a new record each time. */
  revealed: { path: string } | null
  /** The row whose name is being changed. */
  renaming: string | null
  /** The folder that is about to get a new entry. */
  creating: { mode: 'file' | 'dir'; dir: string } | null
}

const START: TreeState = {
  opened: new Set(),
  openedFor: null,
  currentDir: null,
  activeDir: null,
  roving: null,
  revealed: null,
  renaming: null,
  creating: null,
}

/** What the user has opened, chosen and begun in the tree of the open folder, of which the filter leaves `shown`. */
export function useFileTree(filter: string) {
  const tree = useAppStore((s) => s.fileTree)
  const query = filter.trim().toLowerCase()
  const shown = useMemo(
    () => tree && (query ? (filterTreeByName(tree, query) ?? { ...tree, children: [] }) : tree),
    [tree, query],
  )
  const [state, setState] = useState(START)
  const change = (patch: Partial<TreeState>) => setState((last) => ({ ...last, ...patch }))

  // A tree that was only read anew keeps what the user has opened.
  if (shown && state.openedFor !== query) {
    const way = wayTo(shown, state.revealed?.path)
    const opened = new Set([...openAtFirst(shown, query), ...way.map(({ path }) => path)])
    setState({ ...state, opened, openedFor: query, roving: way.at(-1)?.path ?? state.roving })
  }

  return {
    ...state,
    shown,
    query,
    change,
    reset: () => setState(START),
    open: (dir: string, isOpen = true) =>
      setState((last) => {
        const opened = new Set(last.opened)
        if (isOpen) opened.add(dir)
        else opened.delete(dir)
        return { ...last, opened }
      }),
    /** Opens the folders that lead there, and marks it. */
    reveal(path: string) {
      const way = shown ? wayTo(shown, path) : []
      const last = way.at(-1)
      const folder = way.findLast(({ type }) => type === 'dir')
      setState((now) => ({
        ...now,
        revealed: { path: last?.path ?? path },
        currentDir: folder?.path ?? null,
        roving: last?.path ?? now.roving,
        opened: new Set([...now.opened, ...way.map((entry) => entry.path)]),
      }))
    },
  }
}

export type FileTreeState = ReturnType<typeof useFileTree>

/** With a query every folder, else those at the top. */
const openAtFirst = (tree: TreeEntry, query: string): string[] =>
  query ? collectDirPaths(tree) : (tree.children ?? []).map(({ path }) => path)

/** The entries that lead to a path, itself the last, as far as the tree has them. */
function wayTo(tree: TreeEntry, path = tree.path): TreeEntry[] {
  const way: TreeEntry[] = []
  let folder: TreeEntry | undefined = tree
  for (const name of path === tree.path ? [] : pathRelativeTo(path, tree.path).split(/[/\\]/)) {
    folder = folder.children?.find((entry) => entry.name === name)
    if (!folder) break
    way.push(folder)
  }
  return way
}
