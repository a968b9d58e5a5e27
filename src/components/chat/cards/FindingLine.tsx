import { Stamp } from '../../ui/marks.tsx'

const BADGES = {
  critical: { text: 'CRIT', tone: 'bad' },
  major: { text: 'MAJ', tone: 'warn' },
  minor: { text: 'MIN', tone: 'default' },
} as const
const TASTE = { text: 'NIT', tone: 'default' } as const

/** By severity. Anything else is a matter of taste. */
const badgeOf = (severity: unknown) =>
  typeof severity === 'string' && Object.hasOwn(BADGES, severity)
    ? BADGES[severity as keyof typeof BADGES]
    : TASTE

/** One remark of a review. Its members may be missing or of any type. */
export function FindingLine({ finding }: { finding: Record<string, unknown> }) {
  const { severity, file, line, note } = finding
  const badge = badgeOf(severity)
  return (
    <li className="finding">
      <Stamp tone={badge.tone} dir="ltr">
        {badge.text}
      </Stamp>
      {typeof file === 'string' && (
        <code dir="ltr">
          {file}
          {typeof line === 'number' && `:${line}`}
        </code>
      )}
      {typeof note === 'string' && <p dir="auto">{note}</p>}
    </li>
  )
}
