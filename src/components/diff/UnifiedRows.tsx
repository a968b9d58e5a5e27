/*
 * Lays a hunk out in one column with old and new line numbers; a deleted row has no new one, so
 * its key is like `2:undefined`.
 */
import { DiffCode, SIGNS } from './DiffCode.tsx'
import type { DiffRow } from './lines.ts'

export const UnifiedRows = ({ rows }: { rows: readonly DiffRow[] }) =>
  rows.map((row) => (
    <div key={`${row.oldNo}:${row.newNo}`} className="diff-row" data-kind={row.kind}>
      <span className="diff-no" aria-hidden>
        {row.oldNo}
      </span>
      <span className="diff-no" aria-hidden>
        {row.newNo}
      </span>
      <span className="diff-sign" aria-hidden>
        {SIGNS[row.kind]}
      </span>
      <DiffCode row={row} />
    </div>
  ))
