/*
 * Draws the button that tells how full the context window is, and opens ContextLens on a click.
 * contextFigures reduces the store to a few figures; ContextOrb words them in full for the
 * accessible name and briefly for the label, and Ring draws the percent. A null percent, for want
 * of a window to compare with, changes all three.
 */
import { useShallow } from 'zustand/react/shallow'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { formatTokens } from '../../../lib/format/tokens.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { Popover } from '../Popover.tsx'
import { type ContextFigures, contextFigures } from './figures.ts'

const ContextLens = lazySurface(async () => (await import('./ContextLens.tsx')).ContextLens)

/** How full the model's context window is. A click tells what fills it. */
export function ContextOrb() {
  const t = useT()
  const digits = useNumerals()
  // contextFigures builds a new object at each call. useShallow compares it field by field, so a
  // store update that changes none of the figures causes no render.
  const figures = useAppStore(useShallow(contextFigures))
  const { fill, window, percent, isApproximate, source } = figures
  const summary =
    percent === null
      ? t('sb.ring.ctxUnknown', null, { u: digits(fill) })
      : t('sb.ring.ctxOfExact', null, {
          a: isApproximate ? '≈ ' : '',
          u: digits(fill),
          l: digits(window),
          p: digits(percent.toFixed(1)),
        })
  // Rounded for the label alone: 5.4 reads 5% here, while the summary keeps the decimal.
  const value = percent === null ? formatTokens(fill) : `${Math.round(percent)}%`
  return (
    <Popover
      label={t('chat.lens.title')}
      name={`${t('chat.lens.title')} — ${summary}`}
      className="context-orb"
      content={ContextLens}
    >
      <Ring percent={percent} />
      <span dir="ltr">{source === 'none' && fill === 0 ? '—' : digits(value)}</span>
    </Popover>
  )
}

const SIZE = 18
const RADIUS = 7

function Ring({ percent }: Pick<ContextFigures, 'percent'>) {
  // Judged before rounding, so 89.6 is still 'warn' though the label reads 90%.
  const tone = percent === null ? 'unknown' : percent >= 90 ? 'bad' : percent >= 70 ? 'warn' : 'calm'
  const middle = SIZE / 2
  return (
    <svg className="context-ring" data-tone={tone} width={SIZE} height={SIZE} fill="none" aria-hidden>
      <circle className="ring-track" cx={middle} cy={middle} r={RADIUS} />
      <circle
        className="ring-fill"
        cx={middle}
        cy={middle}
        r={RADIUS}
        pathLength={100}
        strokeDasharray={`${percent ?? 0} 100`}
        transform={`rotate(-90 ${middle} ${middle})`}
      />
    </svg>
  )
}
