/*
 * Shows how far a branch and its upstream have moved apart, as counts in a heading and as a
 * drawing below. The distance decides both: without one, the heading says that there is no
 * upstream and a fixed picture is drawn. With one, branchGraph turns it into coordinates and
 * Drawing makes lines and dots of them.
 */
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { Figure } from '../pages/kit/Figure.tsx'
import { branchGraph, type Distance, LOCAL, UPSTREAM } from './branchGraph.ts'

const NO_UPSTREAM = { en: 'follows no upstream', ar: 'لا يتبع منبعاً' }

interface BranchGraphProps {
  /**
   * When empty, a translated general word stands in for the name.
   */
  branch: string
  /** Nothing while the branch follows no other. */
  distance: Distance | undefined
}

/** The branch beside the one that it follows. */
export function BranchGraph({ branch, distance }: BranchGraphProps) {
  const t = useT()
  const text = useText()
  // A count of zero gets no arrow, so a branch level with its upstream shows just its name.
  const digits = useNumerals()
  return (
    <Figure label={t('hgs.git.graph')} className="aurora-panel git-graph">
      <div className="git-graph-head">
        <bdi className="git-name">{branch || t('hgs.git.branch')}</bdi>
        <span className="sec-rule" />
        {!distance && <span>{text(NO_UPSTREAM)}</span>}
        {distance && distance.behind > 0 && <span dir="ltr">↓{digits(distance.behind)}</span>}
        {distance && distance.ahead > 0 && <span dir="ltr">↑{digits(distance.ahead)}</span>}
      </div>
      <svg viewBox="0 0 320 64" aria-hidden>
        {distance ? <Drawing {...branchGraph(distance)} /> : <LoneBranch />}
      </svg>
    </Figure>
  )
}

/**
 * The local line leaves the upstream at fork, runs level to end, bends over to turn and goes back
 * down. The arrowhead reaches 4 units to either side, so with turn at 200 it spans 196 to 204. The
 * x values are React keys as well and may not repeat within a list. The fork dot comes after the
 * lines because SVG paints later shapes on top.
 */
function Drawing({ behind, ahead, fork, end, turn }: ReturnType<typeof branchGraph>) {
  const t = useT()
  return (
    <>
      <path className="git-upstream" d={`M10 ${UPSTREAM}H312`} />
      {behind.map((x) => (
        <circle key={x} className="git-node" cx={x} cy={UPSTREAM} r={3} />
      ))}
      <path className="git-local" pathLength={1} d={`M${fork} ${UPSTREAM}V${LOCAL}H${end}`} />
      {ahead.map((x) => (
        <circle key={x} className="git-node is-local" cx={x} cy={LOCAL} r={3} />
      ))}
      <path
        className="git-local"
        pathLength={1}
        d={`M${end} ${LOCAL}Q${turn} ${LOCAL} ${turn} 26V${UPSTREAM}`}
      />
      <path className="git-arrow" d={`M${turn - 4} 40L${turn} ${UPSTREAM}L${turn + 4} 40`} />
      <circle className="git-node is-fork" cx={fork} cy={UPSTREAM} r={3.4} />
      <text x={10} y={12}>
        {t('hgs.git.local')}
      </text>
      <text x={10} y={60}>
        {t('hgs.git.upstream')}
      </text>
    </>
  )
}

/**
 * With no distance to place anything by, all positions are fixed: one line at half the height of
 * 64, and a dash in place of an upstream name.
 */
function LoneBranch() {
  const t = useT()
  return (
    <>
      <path className="git-upstream" d="M10 32H312" />
      <circle className="git-node is-fork" cx={24} cy={32} r={3.4} />
      <text x={10} y={13}>
        {t('hgs.git.local')}
      </text>
      <text x={10} y={58}>
        {t('hgs.git.upstream')} —
      </text>
    </>
  )
}
