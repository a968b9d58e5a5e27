import type { EventOf } from '../../../shared/run/events.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import type { PlanProposal } from '../state/conversation.ts'
import type { Effect } from './effect.ts'
import { appendReply, closeTrailingStream } from './rows.ts'

export const planReady: Effect<'plan_ready'> = ({ rows }, event) => {
  const planProposal = proposalOf(event)
  const note = planProposal.raw.trim() || planProposal.steps.join('\n')
  // Many a plan is the agent's last answer, word for word.
  const turn = rows.slice(rows.findLastIndex(isPrompt) + 1)
  const isSaid = turn.some(({ role, content }) => role === 'assistant' && content.includes(note))
  return {
    state: { planProposal },
    ...(!isSaid && { rows: appendReply(closeTrailingStream(rows), { content: note, model: 'plan-note' }) }),
  }
}

/** The plan as a card shows it. The model may have sent its parts, or nothing but a text. */
function proposalOf(event: EventOf<'plan_ready'>): PlanProposal {
  const raw = typeof event.plan === 'string' ? event.plan : ''
  const lines = raw
    .split('\n')
    .map((line) => line.replace(STEP_MARK, '').trim())
    .filter(Boolean)
  // A plan that begins with its first step has no heading.
  const title = event.title || (STEP_MARK.test(raw.trimStart()) ? '' : lines[0])
  const steps = textsOf(event.steps) ?? (event.title || !title ? lines : lines.slice(1))
  const whole = raw.trim()
  return {
    title: title || 'Implementation plan',
    steps: steps.length > 0 ? steps : whole ? [whole] : [],
    risks: Array.isArray(event.risks) ? (textsOf(event.risks) ?? []) : [],
    raw,
  }
}

const STEP_MARK = /^\s*(?:[-*•]|\d+[.)])\s+/

function textsOf(value: unknown): string[] | undefined {
  if (typeof value === 'string') return [value]
  return Array.isArray(value) ? value.filter((one) => typeof one === 'string') : undefined
}
