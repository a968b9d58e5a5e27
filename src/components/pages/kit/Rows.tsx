import {
  type CSSProperties,
  Fragment,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'

export interface RowLayout<T> {
  idOf: (item: T) => string
  /** How high a row is, in pixels, with the room below it. */
  height: number
  /** What stands above an item that begins a group; null for the others. */
  headOf?: (item: T, before: T | undefined) => ReactNode
  /** Cards stand side by side, as many as have this width. */
  cardWidth?: number
}

interface RowsProps<T> extends RowLayout<T> {
  items: readonly T[]
  label?: string
  /** Pointer or focus is on an active row: only that one needs its buttons. */
  children: (item: T, isActive: boolean) => ReactNode
}

const HEAD_HEIGHT = 40
/** What a row, but no card, loses in the compact density: as much as `--row` does. */
const COMPACT_LESS = 4
/** Rows that are drawn beyond both ends of what is in view. */
const SPARE = 8
/** Before anybody knows how high the page is. */
const SOME_HEIGHT = 800

/** Items that stand on one line, or a head of a group. */
interface Line<T> {
  top: number
  bottom: number
  head?: ReactNode
  items: readonly T[]
  /** The place of the first among all. */
  first: number
}

/** A list of which only the rows in view are in the document, however many there are. */
export function Rows<T>({ items, label, children, ...layout }: RowsProps<T>) {
  const { idOf, headOf, cardWidth } = layout
  const [density] = useField(f.density)
  const height = layout.height - (density === 'compact' && !cardWidth ? COMPACT_LESS : 0)
  const list = useRef<HTMLUListElement>(null)
  const view = useView(list, height)
  const [focused, setFocused] = useState<string | null>(null)
  const columns = cardWidth ? Math.max(1, Math.floor(view.width / cardWidth)) : 1
  const lines = useMemo(() => linesOf(items, height, columns, headOf), [items, height, columns, headOf])
  const [from, to] = [view.from - SPARE * height, view.to + SPARE * height]
  // Whoever types in a row, or comes back to it, finds it there.
  const isDrawn = ({ top, bottom, items: own }: Line<T>) =>
    (bottom > from && top < to) || (focused !== null && own.some((item) => idOf(item) === focused))
  return (
    <ul ref={list} className="rows" aria-label={label} style={{ blockSize: lines.at(-1)?.bottom ?? 0 }}>
      {lines.filter(isDrawn).map((line) => (
        <Fragment key={line.head === undefined ? `row-${idOf(line.items[0] as T)}` : `head-${line.first}`}>
          {line.head !== undefined && (
            <li className="rows-head" style={{ insetBlockStart: line.top }}>
              {line.head}
            </li>
          )}
          {line.items.map((item, column) => (
            <Row
              key={idOf(item)}
              place={line.first + column + 1}
              of={items.length}
              style={{
                insetBlockStart: line.top,
                blockSize: height,
                insetInlineStart: `${(column * 100) / columns}%`,
                inlineSize: `${100 / columns}%`,
              }}
              onFocus={(hasFocus) => setFocused(hasFocus ? idOf(item) : null)}
            >
              {(isActive) => children(item, isActive)}
            </Row>
          ))}
        </Fragment>
      ))}
    </ul>
  )
}

interface RowProps {
  place: number
  of: number
  style: CSSProperties
  onFocus: (hasFocus: boolean) => void
  children: (isActive: boolean) => ReactNode
}

function Row({ place, of, style, onFocus, children }: RowProps) {
  const [isPointed, setPointed] = useState(false)
  const [hasFocus, setFocus] = useState(false)
  function changeFocus(next: boolean) {
    setFocus(next)
    onFocus(next)
  }
  return (
    <li
      className="rows-item"
      aria-posinset={place}
      aria-setsize={of}
      style={style}
      // Not "enter", which never comes for a row that takes the place of what has just gone from under the pointer.
      onPointerOver={() => setPointed(true)}
      onPointerLeave={() => setPointed(false)}
      onFocus={() => changeFocus(true)}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) changeFocus(false)
      }}
    >
      {children(isPointed || hasFocus)}
    </li>
  )
}

function linesOf<T>(
  items: readonly T[],
  height: number,
  columns: number,
  headOf?: (item: T, before: T | undefined) => ReactNode,
): Line<T>[] {
  const lines: Line<T>[] = []
  let top = 0
  for (const [at, item] of items.entries()) {
    const head = headOf?.(item, items[at - 1])
    const last = lines.at(-1)
    if (head) {
      lines.push({ top, bottom: top + HEAD_HEIGHT, head, items: [], first: at })
      top += HEAD_HEIGHT
    } else if (last?.head === undefined && last && last.items.length < columns) {
      lines[lines.length - 1] = { ...last, items: [...last.items, item] }
      continue
    }
    lines.push({ top, bottom: top + height, items: [item], first: at })
    top += height
  }
  return lines
}

/** What of the list is on screen, in steps of a row: scrolling within one draws nothing anew. */
function useView(list: RefObject<HTMLElement | null>, step: number) {
  const [view, setView] = useState({ from: 0, to: SOME_HEIGHT, width: 0 })
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return undefined
    const scroller = scrollerOf(element)
    function look() {
      if (!element) return
      const frame = scroller.getBoundingClientRect()
      const above = frame.top - element.getBoundingClientRect().top
      const from = Math.floor(above / step) * step
      const to = from + Math.ceil((frame.height || SOME_HEIGHT) / step + 1) * step
      const width = element.clientWidth
      setView((last) =>
        last.from === from && last.to === to && last.width === width ? last : { from, to, width },
      )
    }
    look()
    scroller.addEventListener('scroll', look, { passive: true })
    const observer = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(look)
    // The page above the list may grow, too.
    for (const watched of [scroller, scroller.firstElementChild, element])
      if (watched) observer?.observe(watched)
    return () => {
      scroller.removeEventListener('scroll', look)
      observer?.disconnect()
    }
  }, [list, step])
  return view
}

function scrollerOf(element: HTMLElement): HTMLElement {
  for (let parent = element.parentElement; parent; parent = parent.parentElement)
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  return document.documentElement
}
