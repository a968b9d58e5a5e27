import type { ChatMessage, RowOrigin } from '../session.ts'

/** Typed by the user for the agent. Nothing else speaks for them. */
export const isTyped = (row: ChatMessage): boolean => originOf(row) === 'user'

/** Typed while the agent worked: such a row stands wherever it was sent, and begins no turn. */
export const isSentIntoRun = ({ role, model }: ChatMessage): boolean =>
  role === 'user' && (model === 'queued' || model === 'steer')

/** A message that began a turn. */
export const isPrompt = (row: ChatMessage): boolean => isTyped(row) && !isSentIntoRun(row)

/** Whose words a row holds. Rows that were saved before they said it themselves tell by what else they are. */
export function originOf(row: ChatMessage): RowOrigin {
  if (row.from) return row.from
  if (`${row.id}`.startsWith('sys:')) return 'aside'
  const isSummary = row.covers !== undefined || row.model === 'compaction'
  return row.role !== 'user' || isSummary || ENGINE_TEXT.test(row.content) ? 'engine' : 'user'
}

/** How the engine has always begun what it says in the user's place. */
const ENGINE_TEXT =
  /^\s*\[(?:compacted context|previous running summary|conversation auto-compacted|tool result|active goal|newer messages)/i

/** Which model has spoken, as "provider/model". Other rows have a tag there, such as "review". */
export const speakerOf = ({ model }: ChatMessage): string | undefined =>
  model?.includes('/') ? model : undefined
