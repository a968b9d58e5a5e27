import type { PlaybookRevision } from '../../../../shared/learned/playbook.ts'
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Figure, Mark } from '../kit/Figure.tsx'
import { EVOLUTION } from './texts.ts'

const SIZE = [540, 52] as const
const LEFT = 18
const RIGHT = 522
/** What a name like "v40" takes up on the narrowest page. */
const LABEL_WIDTH = 48

/** Where each of so many versions stands, and whether there is room for its name. The last one has it in any case. */
export function placesOf(count: number): { x: number; isNamed: boolean }[] {
  if (count === 1) return [{ x: (LEFT + RIGHT) / 2, isNamed: true }]
  const gap = (RIGHT - LEFT) / (count - 1)
  const step = Math.ceil(LABEL_WIDTH / gap)
  return Array.from({ length: count }, (_, at) => ({
    x: LEFT + at * gap,
    isNamed: at === count - 1 || (at % step === 0 && at + step < count),
  }))
}

/** All versions of the playbook, the newest first. The one that it began with is marked. */
export function PlaybookTimeline({ history }: { history: readonly PlaybookRevision[] }) {
  const label = useText()(EVOLUTION)
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  if (history.length === 0) return null
  const places = placesOf(history.length)
  return (
    <Figure label={label} size={SIZE}>
      <path className="fig-axis" d={`M${LEFT} 24H${RIGHT}`} />
      {history.map(({ version, ts, summary }, at) => {
        const { x = 0, isNamed } = places[at] ?? {}
        const isFirst = at === history.length - 1
        const tip = [`v${version}`, shortTimeAgo(ts, language), summary].filter(Boolean).join(' · ')
        return (
          <Mark key={version} no={at} tip={digits(tip)} className={isFirst ? 'is-now' : ''}>
            <path className="fig-axis" d={`M${x} 15V33`} />
            <circle cx={x} cy={24} r={isFirst ? 4.5 : 3.4} />
            {isNamed && (
              <text x={x} y={44} textAnchor="middle" dominantBaseline="central">
                {digits(`v${version}`)}
              </text>
            )}
          </Mark>
        )
      })}
    </Figure>
  )
}
