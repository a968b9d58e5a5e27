/*
 * Draws the share of connected servers as an arc on a round plate, with the same numbers written
 * beside it. The drawing is hidden from screen readers, which get the caption and the figures
 * instead. Rings and spokes carry staggered delays for the style sheet.
 */
import type { CSSProperties } from 'react'
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { Figure } from '../kit/Figure.tsx'
import type { Totals } from './card.ts'
import { PLATE } from './texts.ts'

const CENTRE = 80
const RINGS = [72, 52, 32]
/**
 * In degrees. The spoke is drawn once, upwards from y = 66, the edge of the hub (80 - 14), to y =
 * 8, and then turned about the centre.
 */
const SPOKES = [0, 60, 120, 180, 240, 300]
/**
 * Midway between the rings at 72 and 52.
 */
const RING = 62
/**
 * The length of the whole arc, about 389.56. With 3 of 4 servers connected the dash is 0.75 of
 * that, 292.17, and the gap hides the rest.
 */
const ROUND = 2 * Math.PI * RING

/** How many of the servers are connected, at a glance. */
export function ConnectionPlate({ totals }: { totals: Totals }) {
  const text = useText()
  const digits = useNumerals()
  const { connected, servers } = totals
  // No servers gives 0 instead of a division by zero, and the cap keeps the arc within one turn.
  const share = servers > 0 ? Math.min(1, connected / servers) : 0
  return (
    <Figure label={text(PLATE.caption)} className="panel mcp-plate">
      <svg viewBox="0 0 160 160" aria-hidden>
        {RINGS.map((radius, no) => (
          <circle
            key={radius}
            className="fig-grid"
            cx={CENTRE}
            cy={CENTRE}
            r={radius}
            style={after(no * 60)}
          />
        ))}
        {SPOKES.map((angle, no) => (
          <g key={angle} transform={`rotate(${angle} ${CENTRE} ${CENTRE})`} style={after(no * 60)}>
            <path className="fig-grid" d="M80 66V8" />
            <circle className="mcp-plate-end" cx={CENTRE} cy="8" r="2.5" />
          </g>
        ))}
        <circle
          className="mcp-plate-share"
          cx={CENTRE}
          cy={CENTRE}
          r={RING}
          strokeDasharray={`${(share * ROUND).toFixed(2)} ${ROUND.toFixed(2)}`}
          transform={`rotate(-90 ${CENTRE} ${CENTRE})`}
        />
        <circle className="mcp-plate-hub" cx={CENTRE} cy={CENTRE} r="14" />
        <circle className="mcp-plate-end" cx={CENTRE} cy={CENTRE} r="3" />
      </svg>
      <div>
        <span className="eyebrow">{digits(text(PLATE.caption))}</span>
        <p className="mcp-plate-figure" dir="ltr">
          {digits(connected)}
          <small> / {digits(servers)}</small>
        </p>
        <dl>
          {(['connected', 'servers', 'tools'] as const).map((name) => (
            <div key={name}>
              <dt>{text(PLATE[name])}</dt>
              <dd>{digits(totals[name])}</dd>
            </div>
          ))}
        </dl>
      </div>
    </Figure>
  )
}

/**
 * The cast is needed because React's style type does not know custom properties.
 */
const after = (ms: number) => ({ '--after': `${ms}ms` }) as CSSProperties
