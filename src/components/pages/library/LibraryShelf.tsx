/*
 * Draws the library as a row of boxes, one bay per kind, with the number of files under each.
 * `LibraryShelf` counts the items and draws the frame, and `Bay` works out its own place from its
 * index and the shared measures below. The counts cover all items passed in; the chosen kind
 * changes only which box is accented.
 */
import type { LibraryItem, LibraryKind } from '../../../../shared/learned/library.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { Figure, Mark } from '../kit/Figure.tsx'
import { KIND_NAMES, LIBRARY_KINDS, type Wanted } from './kinds.ts'

const [WIDTH, HEIGHT] = [624, 156]
/**
 * The edges of the shelf inside the drawing. The room between 104 and the full height of 156 is
 * for the numbers and names.
 */
const [LEFT, RIGHT, TOP, BOTTOM] = [24, 600, 10, 104]
/**
 * The bays share 576 units evenly, so another kind makes each one narrower. With six kinds a bay
 * would be 96 wide, the first centred on 72.
 */
const BAY = (RIGHT - LEFT) / KIND_NAMES.length
/**
 * Spread into the `rect` as it is. The box ends at 30 + 52 = 82, clear of the ticks, which run
 * from 95 to 100.
 */
const BOX = { width: 48, height: 52, y: 30 }
/**
 * Ticks start 8 in and stand 4 apart, so the eighth is at 8 + 7 * 4 = 36, still within the box's
 * width of 48.
 */
const MOST_TICKS = 8

interface LibraryShelfProps {
  items: readonly LibraryItem[]
  /** The kind that the list is narrowed to: its box has the accent. */
  shown: Wanted['kind']
}

/** How much there is of each kind: a bay for each, and a tick for each of the first files in it. */
export function LibraryShelf({ items, shown }: LibraryShelfProps) {
  const t = useT()
  const digits = useNumerals()
  // The grid takes one more entry than there are kinds, for the line that closes the last bay.
  return (
    <section className="panel">
      <Figure
        className="library-shelf"
        label={t('lib.shelf.a11y')}
        caption={`${t('lib.shelf.label')} · ${t('lib.shelf.total')} ${digits(items.length)}`}
        size={[WIDTH, HEIGHT]}
      >
        <path className="fig-axis" d={`M${LEFT} ${TOP}H${RIGHT}M${LEFT} ${BOTTOM}H${RIGHT}`} />
        <path
          className="fig-grid"
          d={[...KIND_NAMES, 'end'].map((_, at) => `M${LEFT + at * BAY} ${TOP}V${BOTTOM}`).join('')}
        />
        {KIND_NAMES.map((kind, at) => (
          <Bay
            key={kind}
            no={at}
            kind={kind}
            count={items.filter((item) => item.kind === kind).length}
            isShown={kind === shown}
          />
        ))}
      </Figure>
      <p className="hint library-shelf-hint">{t('lib.shelf.hint')}</p>
    </section>
  )
}

interface BayProps {
  no: number
  kind: LibraryKind
  count: number
  isShown: boolean
}

function Bay({ no, kind, count, isShown }: BayProps) {
  const label = useText()(LIBRARY_KINDS[kind].label)
  const digits = useNumerals()
  const middle = LEFT + (no + 0.5) * BAY
  const x = middle - BOX.width / 2
  // Only the ticks are capped: twelve files give eight ticks, but the number below still says 12.
  const ticks = Array.from({ length: Math.min(count, MOST_TICKS) }, (_, at) => `M${x + 8 + at * 4} 95v5`)
  return (
    <Mark no={no} tip={`${label}: ${digits(count)}`} className={isShown ? 'is-now' : ''}>
      <rect className={count > 0 ? '' : 'is-empty'} x={x} rx={1} {...BOX} />
      <path className="shelf-lid" d={`M${x} ${BOX.y + 6}h${BOX.width}`} />
      <path className="shelf-handle" d={`M${middle - 5} ${BOX.y}h10`} />
      <circle className="shelf-lid" cx={middle} cy={BOX.y + BOX.height - 6} r={1.5} />
      <path className="shelf-tick" d={ticks.join('')} />
      <text x={middle} y={126} textAnchor="middle">
        {digits(twoDigits(count))}
        <tspan className="shelf-kind" x={middle} dy="1.5em">
          {label}
        </tspan>
      </text>
    </Mark>
  )
}
