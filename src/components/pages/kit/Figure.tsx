import {
  type CSSProperties,
  type ReactNode,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useRevealOnView } from '../../../hooks/useRevealOnView.ts'
import { useNumerals } from '../../../hooks/useT.ts'
import { moveByArrow } from '../../ui/arrowKeys.ts'
import { classes } from '../../ui/classes.ts'

interface FigureProps {
  /** What it shows, for those who can't see it. */
  label: string
  /** "PLATE 01 / ..." */
  caption?: string
  className?: string
  /** Width and height of a drawing, in its own units: the children are its shapes then. */
  size?: readonly [width: number, height: number]
  children: ReactNode
}

/** A drawing that fades in when the page is scrolled to it. Its sheet may animate lines below `.is-seen`. */
export function Figure({ label, caption, className, size, children }: FigureProps) {
  const digits = useNumerals()
  const [watch, isSeen] = useRevealOnView()
  return (
    <figure ref={watch} className={classes('figure', isSeen && 'is-seen', className)} aria-label={label}>
      {caption && (
        <figcaption className="eyebrow">
          <bdi>{digits(caption)}</bdi>
        </figcaption>
      )}
      {size ? (
        <Drawing label={label} size={size}>
          {children}
        </Drawing>
      ) : (
        children
      )}
    </figure>
  )
}

interface MarkProps {
  /** What it says when the pointer or the focus is on it. */
  tip: string
  className?: string
  /** Its place among the marks, by which it appears after those before it. */
  no?: number
  /** For one that leads somewhere. */
  onClick?: () => void
  children: ReactNode
}

/** A part of a drawing that has something to say. */
export const Mark = ({ tip, className, no = 0, onClick, children }: MarkProps) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: its role says what it is
  <g
    role={onClick ? 'button' : 'img'}
    aria-label={tip}
    data-tip={tip}
    tabIndex={-1}
    className={classes('fig-mark', onClick && 'is-way', className)}
    style={{ '--no': no } as CSSProperties}
    onClick={onClick}
    onKeyDown={(event) => {
      if (!onClick || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      onClick()
    }}
  >
    {children}
  </g>
)

interface Tip {
  text: string
  /** How far along the drawing, in percent. */
  x: number
  y: number
}

function Drawing({
  label,
  size: [width, height],
  children,
}: Required<Pick<FigureProps, 'label' | 'size'>> & { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const [tip, setTip] = useState<Tip | null>(null)

  // Its letters stay as large as those of the page, however wide it is drawn.
  useLayoutEffect(() => {
    const element = frame.current
    if (!element || typeof ResizeObserver === 'undefined') return undefined
    const observer = new ResizeObserver(() => {
      if (element.clientWidth > 0) element.style.setProperty('--unit', String(width / element.clientWidth))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [width])

  function tell({ target, currentTarget }: SyntheticEvent<HTMLElement>) {
    const mark = target instanceof Element ? target.closest<SVGElement>('[data-tip]') : null
    const text = mark?.dataset.tip
    if (!mark || !text) return setTip(null)
    const [at, around] = [mark.getBoundingClientRect(), currentTarget.getBoundingClientRect()]
    setTip({ text, x: ((at.x + at.width / 2 - around.x) / around.width) * 100, y: at.y - around.y })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is heard here belongs to the marks in it
    <div
      ref={frame}
      className="fig-frame"
      onPointerOver={tell}
      onPointerLeave={() => setTip(null)}
      onFocus={tell}
      onBlur={() => setTip(null)}
      onKeyDown={(event) => void moveByArrow(event, { among: '[data-tip]' })}
    >
      {/* biome-ignore-start lint/a11y/useSemanticElements: a drawing is no set of fields */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: from here the arrow keys go through the marks */}
      <svg viewBox={`0 0 ${width} ${height}`} role="group" aria-label={label} tabIndex={0}>
        {children}
      </svg>
      {/* biome-ignore-end lint/a11y/useSemanticElements: a drawing is no set of fields */}
      {tip && (
        <span className="fig-tip" style={{ '--x': `${tip.x}%`, top: tip.y } as CSSProperties}>
          <bdi>{tip.text}</bdi>
        </span>
      )}
    </div>
  )
}
