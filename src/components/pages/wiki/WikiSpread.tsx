/*
 * Draws the wiki as two facing leaves in one SVG figure: rows for the catalogue on the left, ruled
 * lines for the open page on the right. Both sides take their rows from the same helper, so the
 * lines align across the spine. The drawing only hints at the amount of content; the exact counts
 * of entries and pages stand in the caption.
 */
import type { RepoWiki, RepoWikiPage } from '../../../../shared/learned/wiki.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { Figure, Mark } from '../kit/Figure.tsx'
import { SPREAD } from './texts.ts'

/**
 * The units of the drawing, which all coordinates below share.
 */
const [WIDTH, HEIGHT] = [600, 196]
const LEAF = { width: 260, height: 164, y: 16 }
/**
 * The leaves span 20 to 280 and 320 to 580, each 20 away from the spine in the middle of 600. A
 * change of the leaf's width has to keep that gap.
 */
const [LEFT, RIGHT, SPINE] = [20, 320, 300]
/** Of the ruled lines, over and over. */
const LENGTHS = [118, 96, 132, 84, 110, 124]
/**
 * With six rows the last lies at y = 56 + 20 × 5 = 156, still above the leaf's lower edge at 180.
 */
const ROWS = { least: 3, most: 6 }

/**
 * The count is clamped: one entry still gives three rows, and forty give six.
 */
const rowsFor = (count: number) =>
  Array.from({ length: Math.min(ROWS.most, Math.max(ROWS.least, count)) }, (_, at) => ({
    at,
    y: 56 + 20 * at,
  }))
/**
 * Wraps around, so row 6 is 118 long again. The right leaf starts two further on, at 132, and so
 * doesn't mirror the left.
 */
const lengthOf = (at: number) => LENGTHS[at % LENGTHS.length]

/** The wiki as an open book: its index, and the page that is being read. */
export function WikiSpread({ wiki, page }: { wiki: RepoWiki; page: RepoWikiPage }) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Blank lines don't count, so a body with two written lines gets the least number of rows,
  // three.
  const written = page.body.split('\n').filter((line) => line.trim()).length
  return (
    <section className="panel">
      <Figure
        className="wiki-spread"
        label={text(SPREAD.drawing)}
        caption={`${text(SPREAD.label)} · ${digits(twoDigits(wiki.catalog.length))} — ${digits(twoDigits(wiki.pages.length))}`}
        size={[WIDTH, HEIGHT]}
      >
        {[LEFT, RIGHT].map((x) => (
          <rect key={x} className="fig-axis" x={x} rx={2} {...LEAF} />
        ))}
        <path className="fig-axis" d={`M${SPINE} 16V180m-6 0h12M${SPINE - 6} 16h12`} />
        <text x={LEFT + 12} y={24} dominantBaseline="hanging">
          {t('wiki.spread.index')}
        </text>
        <text x={LEFT + LEAF.width - 12} y={24} dominantBaseline="hanging" textAnchor="end">
          {digits(twoDigits(wiki.catalog.length))}
        </text>
        {rowsFor(wiki.catalog.length).map(({ at, y }) => (
          <IndexRow
            key={y}
            at={at}
            y={y}
            entry={wiki.catalog[at]}
            isOpen={wiki.catalog[at]?.slug === page.slug}
          />
        ))}
        <text x={RIGHT + 12} y={24} dominantBaseline="hanging">
          {text(SPREAD.page)}
        </text>
        <text x={RIGHT + LEAF.width - 12} y={24} dominantBaseline="hanging" textAnchor="end">
          {page.title.slice(0, 16)}
        </text>
        {rowsFor(written).map(({ at, y }) => (
          <path
            key={y}
            className="fig-line"
            opacity={at === 0 ? 1 : 0.72}
            d={`M${RIGHT + 22} ${y}h${lengthOf(at + 2)}`}
          />
        ))}
      </Figure>
      <p className="hint wiki-spread-hint">{text(SPREAD.hint)}</p>
    </section>
  )
}

interface IndexRowProps {
  at: number
  y: number
  /** A short index has fewer of them than the drawing has lines. */
  entry: RepoWiki['catalog'][number] | undefined
  isOpen: boolean
}

/**
 * A row beyond the end of the catalogue is a bare line, with no dot or tip. The open entry gets
 * the larger dot.
 */
function IndexRow({ at, y, entry, isOpen }: IndexRowProps) {
  const line = <path className="fig-line" d={`M62 ${y}h${lengthOf(at)}`} />
  if (!entry) return line
  return (
    <Mark no={at} tip={entry.title} className={isOpen ? 'is-now' : ''}>
      <circle cx={44} cy={y} r={isOpen ? 4 : 2.5} />
      {line}
    </Mark>
  )
}
