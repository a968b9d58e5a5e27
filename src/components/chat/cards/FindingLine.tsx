/** By severity. Anything else is a matter of taste. */
const BADGES = new Map<unknown, string>([
  ['critical', 'CRIT'],
  ['major', 'MAJ'],
  ['minor', 'MIN'],
])

/** One remark of a review. Its members may be missing or of any type. */
export function FindingLine({ finding }: { finding: Record<string, unknown> }) {
  const { severity, file, line, note } = finding
  const badge = BADGES.get(severity) ?? 'NIT'
  return (
    <li className={`finding finding-${badge.toLowerCase()}`}>
      <span className="card-stamp" dir="ltr">
        {badge}
      </span>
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
