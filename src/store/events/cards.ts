/*
 * Turns the events that show as cards into rows of the conversation. A table gives each such event
 * its tag and the members to keep; the tag goes into the row's `model`, the members into its text
 * as JSON. The accepted event type is derived from the same table, so a new entry widens it as
 * well.
 */
import type { AgentEvent, AgentEventType, EventOf } from '../../../shared/run/events.ts'

/**
 * `members` is bound to the keys of that one event, so a misspelled name doesn't compile.
 */
type Card<T extends AgentEventType> = { tag: string; members: (keyof EventOf<T>)[] }

/** Events that show as a card: the tag of its row, and what it holds, in this order. */
const CARDS = {
  verify_run: { tag: 'verify', members: ['cmd', 'exitCode', 'outputTail'] },
  review_findings: { tag: 'review-findings', members: ['findings', 'summary'] },
  goal_verified: { tag: 'goal-verified', members: ['goal'] },
  critic_verdict: { tag: 'critic', members: ['findings', 'critical', 'summary'] },
  run_receipt: { tag: 'receipt', members: ['files', 'commands', 'rounds', 'verifyFailed', 'durationMs'] },
  claim_audit: { tag: 'claim-audit', members: ['summary', 'unsupported', 'claims'] },
  mutation_check: { tag: 'mutation-check', members: ['honest', 'detail'] },
  proof_package: { tag: 'proof', members: ['id', 'file', 'verdict', 'markdown'] },
  mutation_gate: { tag: 'mutation-gate', members: ['verdict', 'ran', 'killed', 'killRate', 'detail'] },
  red_green: { tag: 'red-green', members: ['compliant', 'reason'] },
  fake_tests: { tag: 'fake-tests', members: ['scanned', 'high', 'summary', 'findings'] },
  compaction: { tag: 'compaction', members: ['before', 'after'] },
  subagent_progress: { tag: 'subagent', members: ['id', 'label', 'done', 'total'] },
} satisfies { [T in AgentEventType]?: Card<T> }

export type CardEvent = Extract<AgentEvent, { type: keyof typeof CARDS }>

/** The row that holds the card, save for what every row has. */
export function cardOf(event: CardEvent): { model: string; content: string } {
  const { tag, members } = CARDS[event.type]
  // A member that the event lacks comes out undefined, and JSON leaves it out. A compaction from
  // 900 to 200 gives `{"before":900,"after":200}`.
  const values = new Map(Object.entries(event))
  return {
    model: tag,
    content: JSON.stringify(Object.fromEntries(members.map((name) => [name, values.get(name)]))),
  }
}
