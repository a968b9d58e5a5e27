/*
 * Draws the hits of one file: a head with its name, folder and count, and below it a button for
 * each hit. The selection isn't kept here: the marked hit comes in from above, and the rows report
 * pointer and focus back through onMark. A click opens the file.
 */
import { FileCode2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { SearchHit } from '../../../shared/workspace/files.ts'
import { useNumerals } from '../../hooks/useT.ts'
import { leafName, parentPath, pathRelativeTo } from '../../lib/paths.ts'
import type { FileHits } from '../../lib/searchHits.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Highlight } from '../ui/Highlight.tsx'
import { Kbd } from '../ui/marks.tsx'

interface HitGroupProps {
  group: FileHits
  /** The folder that was searched. */
  root: string
  query: string
  /**
   * Affects only the highlighting here; the hits arrive already filtered.
   */
  isExact: boolean
  /** The one that Enter opens, if it is among these. */
  marked: SearchHit | undefined
  onMark: (hit: SearchHit) => void
}

/** What was found in one file, below a head that stays in view. */
export function HitGroup({ group: { path, hits }, root, query, isExact, marked, onMark }: HitGroupProps) {
  const digits = useNumerals()
  const openFile = useAppStore((s) => s.openFile)
  // The head shows the folder as seen from the searched root, its tooltip the one of the full
  // path.
  const folder = parentPath(pathRelativeTo(path, root))
  return (
    <section className="hit-group" aria-label={leafName(path)}>
      <header>
        <FileCode2 size={14} aria-hidden />
        <bdi className="hit-file" title={path}>
          {leafName(path)}
        </bdi>
        <span className="hit-folder" dir="ltr" title={parentPath(path)}>
          {folder}
        </span>
        <span className="hit-count">{digits(String(hits.length).padStart(2, '0'))}</span>
      </header>
      {hits.map((hit) => (
        <HitRow
          key={hit.line}
          isMarked={hit === marked}
          title={`${path}:${hit.line}`}
          onMark={() => onMark(hit)}
          onOpen={() => void openFile(path)}
        >
          <Kbd>{hit.line}</Kbd>
          <code dir="ltr">
            <Highlight text={hit.text} query={query} caseSensitive={isExact} />
          </code>
        </HitRow>
      ))}
    </section>
  )
}

interface HitRowProps {
  isMarked: boolean
  title: string
  onMark: () => void
  onOpen: () => void
  children: React.ReactNode
}

function HitRow({ isMarked, title, onMark, onOpen, children }: HitRowProps) {
  const row = useRef<HTMLButtonElement>(null)
  // Runs when the mark comes or goes, not on each redraw. 'nearest' leaves a row that is already
  // in view where it is.
  useEffect(() => {
    if (isMarked) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isMarked])
  // The mark follows a pointer that moves, not one that is merely entered by a row, so that
  // scrolling with the arrow keys is less likely to lose it to a resting mouse. A marked row has
  // nothing to report and needs no handler for moves.
  return (
    <button
      ref={row}
      type="button"
      className="hit"
      data-active={isMarked}
      title={title}
      onMouseMove={isMarked ? undefined : onMark}
      onFocus={onMark}
      onClick={onOpen}
    >
      {children}
    </button>
  )
}
