import { Folder, FolderOpen, SearchX } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { FileTreeEmpty } from './FileTreeEmpty.tsx'
import { FileTreeContext, FileTreeRows } from './FileTreeNode.tsx'
import type { FileTreeState } from './useFileTree.ts'
import { layOut, rowAt, type Span } from './windowed.ts'

interface FileTreeViewProps {
  state: FileTreeState
  onOpenPath: (path: string) => void
}

/** The tree itself, or why there is none. */
export function FileTreeView({ state, onOpenPath }: FileTreeViewProps) {
  const t = useT()
  const text = useText()
  const workspace = useAppStore((s) => s.workspace)
  const loading = useAppStore((s) => s.treeLoading)
  // Read once without subscribing, since these are actions and not values to draw.
  const { openFolderDialog, refreshTree } = useAppStore.getState()
  if (!workspace) {
    return (
      <FileTreeEmpty
        icon={<Folder size={24} aria-hidden />}
        title={t('ws.noWorkspace')}
        hint={t('ws.emptyHint')}
        action={<Button onClick={() => void openFolderDialog()}>{t('ws.open')}</Button>}
      />
    )
  }
  // A filter without matches does not end here: useFileTree then gives the folder with an empty
  // list of children, so a missing tree means that none was read.
  if (!state.shown) {
    return loading ? (
      <Placeholders />
    ) : (
      <FileTreeEmpty
        icon={<Folder size={24} aria-hidden />}
        title={text({ en: 'This folder could not be read', ar: 'تعذّرت قراءة هذا المجلد' })}
        hint={workspace}
        action={<Button onClick={() => void refreshTree()}>{t('ws.refresh')}</Button>}
      />
    )
  }
  // From here on Tree may count on at least one row. With none, the query tells a filter without
  // matches from a folder that is empty.
  if (state.shown.children?.length) return <Tree state={state} onOpenPath={onOpenPath} />
  return state.query ? (
    <FileTreeEmpty
      icon={<SearchX size={24} aria-hidden />}
      title={t('pf.noMatches')}
      hint={t('pf.noMatchesHint')}
    />
  ) : (
    <FileTreeEmpty
      icon={<FolderOpen size={24} aria-hidden />}
      title={t('ws.emptyFolder')}
      hint={t('ws.emptyFolderHint')}
    />
  )
}

/**
 * The widths serve as React keys too, so no two of them may be equal.
 */
const Placeholders = () => {
  const t = useT()
  return (
    <div className="tree-waiting" role="status" aria-label={t('misc.loading')}>
      {[60, 42, 74, 50, 36].map((width) => (
        <i key={width} style={{ inlineSize: `${width}%` }} />
      ))}
    </div>
  )
}

function Tree({ state, onOpenPath }: FileTreeViewProps) {
  const t = useT()
  const git = useAppStore((s) => s.git)
  const { shown, opened, creating, revealed, query } = state
  // The folder of a pending new entry is part of the layout, because its name field takes up a
  // row: with the folder at 3, its first child moves from 4 to 5.
  const rows = useMemo(
    () => layOut(shown?.children ?? [], opened, creating?.dir),
    [shown, opened, creating?.dir],
  )
  const marks = useMemo(() => new Map(git?.changed.map(({ path, status }) => [path, status])), [git])
  const body = useRef<HTMLDivElement>(null)
  const view = useView(body)
  // The remembered row may be gone, filtered out or inside a closed folder; the first row then
  // takes its place, so that Tab still has somewhere to go.
  const stop = rowAt(rows, state.roving) ?? rows[0]
  // The row that Tab reaches is always there, and those beside it, for the arrow keys.
  const seen = useMemo(
    (): Span[] => [view, ...(stop ? [[stop.at - 1, stop.at + 2] as const] : [])],
    [view, stop],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: for each wish, and when another filter has moved the row
  useEffect(() => {
    // A far row is in the page because reveal also makes it the roving one, which puts it among
    // the seen spans. As each wish is a new record, asking for the same path again scrolls again.
    body.current?.querySelector('.is-revealed')?.scrollIntoView({ block: 'nearest' })
  }, [revealed, query])

  return (
    <div ref={body} role="tree" aria-label={t('pf.tree')} className="tree">
      <FileTreeContext value={{ ...state, root: shown?.path ?? '', marks, seen, stop, onOpenPath }}>
        <FileTreeRows rows={rows} />
      </FileTreeContext>
    </div>
  )
}

/** So many rows more are drawn at both ends, and so many go by until they are drawn anew. */
const SPARE = 16

/** The rows that can be seen, and a few more. */
function useView(body: React.RefObject<HTMLDivElement | null>): Span {
  // Stands until the first measurement: rows 0 to 31.
  const [view, setView] = useState<Span>([0, 2 * SPARE])
  useEffect(() => {
    const element = body.current
    if (!element) return
    const look = () => {
      const { scrollTop, clientHeight } = element
      // The density of the window decides; without any styles it is as good as another.
      const row = Number.parseFloat(getComputedStyle(element).getPropertyValue('--row')) || 28
      // Both ends are rounded to steps of 16 rows and then moved out by one step. With rows of 28
      // pixels, a scrollTop of 1000 and a height of 560, rows 35 to 55 are in view and the span is
      // 16 to 80. At the very top it begins at -16, which does no harm, as the span is merely
      // compared with row places.
      const from = (Math.floor(scrollTop / row / SPARE) - 1) * SPARE
      const to = (Math.ceil((scrollTop + clientHeight) / row / SPARE) + 1) * SPARE
      // Handing back the same array lets React skip the drawing while the scrolling stays within a
      // step.
      setView((last) => (last[0] === from && last[1] === to ? last : [from, to]))
    }
    // The observer also reports once when it begins to observe, which gives the first measurement
    // without any scrolling.
    const sizes = new ResizeObserver(look)
    sizes.observe(element)
    element.addEventListener('scroll', look, { passive: true })
    return () => {
      sizes.disconnect()
      element.removeEventListener('scroll', look)
    }
  }, [body])
  return view
}
