import { Check, X } from 'lucide-react'
import { useNumerals } from '../../../hooks/useT.ts'
import { orbitLayout, type SubagentTone, subagentTone, type TeamEntry } from './team.ts'

interface TeamOrbitProps {
  entries: readonly TeamEntry[]
  labelOf: (tone: SubagentTone) => string
}

/** The specialists of a team around their number. */
export function TeamOrbit({ entries, labelOf }: TeamOrbitProps) {
  const digits = useNumerals()
  const { size, radius, nodes } = orbitLayout(entries.length)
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
      {entries.map(({ id, persona, status, isRecorded }, at) => {
        const tone = subagentTone(status)
        return (
          <span
            key={id}
            className={`team-node team-${tone}`}
            data-tone={persona.tone}
            style={nodes[at]}
            title={`${persona.name} · ${labelOf(tone)}${isRecorded ? '' : ' · …'}`}
          >
            {persona.initials}
            {tone === 'done' && <Check size={9} aria-hidden />}
            {tone === 'warn' && <X size={9} aria-hidden />}
          </span>
        )
      })}
    </div>
  )
}
