/*
 * Draws a node for each entry on a circle, with the size of the team in the middle. The geometry
 * comes from orbitLayout, while labels and click behaviour are handed in by the card, so orbit and
 * legend act alike.
 */
import { Check, X } from 'lucide-react'
import { useNumerals } from '../../../hooks/useT.ts'
import { orbitLayout, type SubagentTone, subagentTone, type TeamEntry } from './team.ts'

/** What makes a button the way to a specialist. */
export type Opening = { onClick: () => void } | { disabled: true }

interface TeamOrbitProps {
  entries: readonly TeamEntry[]
  labelOf: (tone: SubagentTone) => string
  opening: (recordId: string | undefined) => Opening
}

/** The specialists of a team around their number. */
export function TeamOrbit({ entries, labelOf, opening }: TeamOrbitProps) {
  const digits = useNumerals()
  // Nodes are matched to entries by position, so the layout must be asked for exactly as many as
  // there are entries.
  const { size, radius, nodes } = orbitLayout(entries.length)
  // Both circles share this. A single node gives a size of 90, hence a centre of 45 and a radius
  // of 30. The path length of 100 on the sweep makes its dashes count in hundredths of the circle,
  // whatever the radius.
  const circle = { cx: size / 2, cy: size / 2, r: radius }
  return (
    <div className="team-orbit" style={{ width: size, height: size }} dir="ltr">
      <svg width={size} height={size} aria-hidden>
        <circle className="team-track" {...circle} />
        <circle className="team-sweep" {...circle} pathLength={100} />
      </svg>
      <span className="team-hub" aria-hidden>
        {digits(entries.length)}
      </span>
      {entries.map(({ id, persona, status, recordId }, at) => {
        // Sets the class, the spoken state in the tooltip and the mark: a tick for done, a cross
        // for warn, none while running.
        const tone = subagentTone(status)
        return (
          <button
            key={id}
            type="button"
            // The legend beside it leads there too.
            tabIndex={-1}
            {...opening(recordId)}
            className={`team-node team-${tone}`}
            data-tone={persona.tone}
            style={nodes[at]}
            title={`${persona.name} · ${labelOf(tone)}${recordId ? '' : ' · …'}`}
          >
            {persona.initials}
            {tone === 'done' && <Check size={9} aria-hidden />}
            {tone === 'warn' && <X size={9} aria-hidden />}
          </button>
        )
      })}
    </div>
  )
}
