/*
 * Sorts a message into the one kind of row it is drawn as, from its role, its kind and, for the
 * assistant, the tag held in model.
 */
import { originOf } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'

/** What a row of a conversation is drawn as. */
export type RowKind =
  | 'hidden'
  | 'compaction'
  | 'verify'
  | 'subagent'
  | 'review'
  | 'notice'
  | 'user'
  | 'summary'
  | 'result'
  | 'reply'
  | 'call'

/** By tag. The hidden ones are told elsewhere on the page. */
const CARDS: Readonly<Record<string, RowKind>> = {
  'goal-verified': 'hidden',
  critic: 'hidden',
  receipt: 'hidden',
  proof: 'hidden',
  'mutation-gate': 'hidden',
  'red-green': 'hidden',
  'fake-tests': 'hidden',
  'claim-audit': 'hidden',
  'mutation-check': 'hidden',
  'task-report': 'hidden',
  compaction: 'compaction',
  verify: 'verify',
  subagent: 'subagent',
  'review-findings': 'review',
}

export function rowKind(row: ChatMessage): RowKind {
  const { role, kind, model = '' } = row
  if (role === 'assistant') {
    // Object.hasOwn keeps a model named like an inherited member, such as "constructor", from
    // being found in the table.
    const card = Object.hasOwn(CARDS, model) ? CARDS[model] : undefined
    // The tag wins over the kind: an assistant's notice tagged "receipt" is hidden.
    if (card) return card
    if (kind === 'notice') return 'notice'
  }
  if (role === 'user') return originOf(row) === 'engine' ? 'summary' : 'user'
  if (kind === 'tool_result') return 'result'
  if (kind === 'tool_call') return 'call'
  // What is left over from other roles is hidden.
  return role === 'assistant' ? 'reply' : 'hidden'
}
