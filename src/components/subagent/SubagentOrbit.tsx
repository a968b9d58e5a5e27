/*
 * Draws up to five subagents as nodes on a circle, joined by lines to a lead in the middle, and
 * fills the unused places with vacant ones. All positions come from the slot geometry by index, so
 * a row's place depends only on its order in the list. Later elements are painted over earlier
 * ones: the backdrop comes first, then the slots with their lines, then the lead. Clicking a node
 * puts its id in the store, which opens the detail.
 */
import type { SubagentRecord, SubagentStatus } from '../../../shared/run/subagents.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { subagentPercent } from '../chat/team/team.ts'
import { Figure, Mark } from '../pages/kit/Figure.tsx'
import { MAP, roleOnMap, slotAt, TICKS } from './slots.ts'

interface SubagentOrbitProps {
  /**
   * The order matters, as the first rows get the places and the rest are left out: seven rows show
   * as 5 / 7.
   */
  rows: readonly SubagentRecord[]
  /** How many there are besides those that have a place here. */
  total: number
}

/** The latest specialists around the agent that has sent them, each with how far it has come. */
export function SubagentOrbit({ rows, total }: SubagentOrbitProps) {
  const t = useT()
  const digits = useNumerals()
  const shown = rows.slice(0, MAP.slots)
  return (
    <section className="panel subagent-map">
      <header>
        <h3>{t('sa.team')}</h3>
        <span className="hint" dir="ltr" title={t('sa.plate.countTip')}>
          {digits(shown.length)} / {digits(total)}
        </span>
      </header>
      <Figure label={t('sa.plate.a11y')} size={[MAP.width, MAP.height]}>
        <Backdrop />
        {Array.from({ length: MAP.slots }, (_, at) => {
          // Runs past the end of a short list on purpose: an undefined row becomes a vacant place,
          // so the map has all its slots even for an empty team.
          const row = shown[at]
          // biome-ignore lint/suspicious/noArrayIndexKey: an empty place is nothing but its number
          return row ? <Agent key={row.id} at={at} row={row} /> : <Vacant key={at} at={at} />
        })}
        <Lead />
      </Figure>
      <p className="hint">{t('sa.plate.hint')}</p>
    </section>
  )
}

const Backdrop = () => (
  <g aria-hidden>
    <circle className="fig-ghost" cx={MAP.x} cy={MAP.y} r={168} />
    <path className="fig-grid" d={TICKS.join('')} />
    <circle className="fig-axis" cx={MAP.x} cy={MAP.y} r={44} />
    <circle className="subagent-lead" cx={MAP.x} cy={MAP.y - 168} r={3} />
  </g>
)

/**
 * Painted after the slots, so the dot covers the point where their lines meet.
 */
const Lead = () => (
  <g aria-hidden>
    <circle className="subagent-lead" cx={MAP.x} cy={MAP.y} r={4} />
    <text x={MAP.x} y={MAP.y + 24} textAnchor="middle">
      LEAD
    </text>
  </g>
)

/**
 * Each path is drawn around 0,0 and moved to its slot by a translate, so a new sign must be
 * centred on the origin.
 */
const SIGNS: Record<SubagentStatus, string> = {
  running: '',
  done: 'M-5 0l3.5 4L5-4',
  error: 'M-4-4L4 4M4-4L-4 4',
  aborted: 'M-4-4L4 4M4-4L-4 4',
}

function Agent({ at, row }: { at: number; row: SubagentRecord }) {
  const t = useT()
  const digits = useNumerals()
  const { x, y } = slotAt(at)
  // Feeds the arc as well as the texts. With pathLength 100 the dash length is the percentage
  // itself, so 25 draws a quarter of the ring whatever its radius, and the turn by -90 degrees
  // makes it begin at the top instead of at the right.
  const percent = subagentPercent(row)
  const { id, role, status } = row
  return (
    <Mark
      no={at}
      tip={`${role} — ${t(`sa.${status}.st`)} — ${digits(percent)}%`}
      className={`subagent-node is-${status}`}
      onClick={() => useAppStore.getState().openSubagentDetail(id)}
    >
      <Leader at={at} name={roleOnMap(role)} value={`${digits(percent)}%`} />
      <circle className="subagent-track" cx={x} cy={y} r={MAP.ring} />
      <circle
        className="subagent-arc"
        cx={x}
        cy={y}
        r={MAP.ring}
        pathLength={100}
        strokeDasharray={`${percent} 100`}
        transform={`rotate(-90 ${x} ${y})`}
      />
      <circle className="subagent-core" cx={x} cy={y} r={status === 'running' ? 5 : 11} />
      <path className="subagent-sign" d={SIGNS[status]} transform={`translate(${x} ${y})`} />
    </Mark>
  )
}

function Vacant({ at }: { at: number }) {
  const { x, y } = slotAt(at)
  return (
    <g className="subagent-vacant" aria-hidden>
      <Leader at={at} name="VACANT" value="—" />
      <circle className="subagent-track" cx={x} cy={y} r={MAP.ring} />
      <circle className="fig-ghost" cx={x} cy={y} r={7} />
    </g>
  )
}

/** From the middle to a slot, and on to what is written beside it. */
function Leader({ at, name, value }: { at: number; name: string; value: string }) {
  // For slot 0 the line goes up from the ring to the bend at 230,36 and then right to 245, and the
  // name starts at 249. On the left half it runs the other way and the text is anchored at its
  // end, so names grow away from the map.
  const { x, y, leader, bend, name: place } = slotAt(at)
  return (
    <g aria-hidden>
      <path className="fig-grid" d={`M${MAP.x} ${MAP.y}L${x} ${y}`} />
      <path className="fig-axis" d={leader} />
      <text x={place.x} y={bend.y} textAnchor={place.side}>
        {name}
        <tspan x={place.x} dy="1.3em">
          {value}
        </tspan>
      </text>
    </g>
  )
}
