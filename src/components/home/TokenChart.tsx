import { useT } from '../../hooks/useT.ts'
import { sparklinePath } from '../../lib/format/sparkline.ts'
import { classes } from '../ui/classes.ts'

/** What the recent sessions have used, the oldest on the left. */
export function TokenChart({ values }: { values: readonly number[] }) {
  const t = useT()
  const { path, dots } = sparklinePath(values)
  const [first, last] = [dots.at(0), dots.at(-1)]
  return (
    <figure className={classes('chart', !first && 'is-empty')} aria-label={t('hgs.home.chart')}>
      <figcaption>
        <span className="micro-label">{t('hgs.home.chartLabel')}</span>
        <span className="sec-rule" />
        <span className="sec-no" dir="ltr">
          {String(values.length).padStart(2, '0')}
        </span>
      </figcaption>
      <svg viewBox="0 0 320 56" preserveAspectRatio="none" aria-hidden>
        <path d="M7 49H313" className="chart-base" />
        {first && last && <path d={`${path} L${last.x} 49 L${first.x} 49Z`} className="chart-fill" />}
        {first && <path d={path} className="chart-line" />}
        {/* Lines without length: their round ends stay round, however the drawing is stretched. */}
        <path d={dots.map(({ x, y }) => `M${x} ${y}h0`).join('')} className="chart-dots" />
      </svg>
    </figure>
  )
}
