import { DiffCode, SIGNS } from './DiffCode.tsx'
import type { DiffRow } from './lines.ts'

/** What was on the one side, what is on the other. Each side runs on by itself; the shorter one ends in empty cells. */
export function SplitRows({ rows }: { rows: readonly DiffRow[] }) {
  const before = rows.filter((row) => row.kind !== 'add')
  const after = rows.filter((row) => row.kind !== 'del')
  const longer = before.length > after.length ? before : after
  return longer.map((row, at) => (
    <div key={`${row.oldNo}:${row.newNo}`} className="diff-pair">
      <Cell row={before[at]} no={before[at]?.oldNo} />
      <Cell row={after[at]} no={after[at]?.newNo} />
    </div>
  ))
}

function Cell({ row, no }: { row: DiffRow | undefined; no: number | undefined }) {
  if (!row) return <div className="diff-cell is-void" />
  return (
    <div className="diff-cell" data-kind={row.kind}>
      <span className="diff-no" aria-hidden>
        {no}
      </span>
      <span className="diff-sign" aria-hidden>
        {SIGNS[row.kind]}
      </span>
      <DiffCode row={row} />
    </div>
  )
}
