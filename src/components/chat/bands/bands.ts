import type { ChatMessage } from '../../../../shared/session.ts'
import { type RunPhase, rowPhase, toolPhase } from '../../../lib/run/phases.ts'

/** Neighbouring rows of one kind of work. */
export interface Band {
  phase: RunPhase
  /** Of its rows, in order. */
  ids: string[]
  /** It holds one message of the user, and nothing joins it but results. */
  user: boolean
}

export function groupBands(rows: readonly ChatMessage[]): Band[] {
  const bands: Band[] = []
  for (const row of rows) {
    const last = bands.at(-1)
    const phase = phaseOf(row)
    const joins = row.kind === 'tool_result' || (phase !== null && last?.phase === phase && !last.user)
    if (last && joins) last.ids.push(row.id)
    else bands.push({ phase: phase ?? 'think', ids: [row.id], user: row.role === 'user' })
  }
  return bands
}

/** Null for a row that always opens a band of its own. */
function phaseOf(row: ChatMessage): RunPhase | null {
  if (row.kind === 'tool_result') return 'work'
  if (row.kind === 'tool_call') return toolPhase(row.toolName)
  return row.role === 'assistant' ? rowPhase(row) : null
}
