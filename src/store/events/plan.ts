import type { EventOf } from '../../../shared/run/events.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import { plainText } from '../../lib/format/plainText.ts'
import type { PlanProposal } from '../state/conversation.ts'
import type { Effect } from './effect.ts'
import { appendReply, closeTrailingStream } from './rows.ts'

export const planReady: Effect<'plan_ready'> = ({ rows, isArabic }, event) => {
  const planProposal = proposalOf(event, isArabic)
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
function proposalOf(event: EventOf<'plan_ready'>, isArabic: boolean): PlanProposal {
  const raw = typeof event.plan === 'string' ? event.plan : ''
  const whole = raw.trim()
  const lines = whole.split('\n').filter((line) => line.trim())
  // A plan that begins with its first step has no heading.
  const title = event.title || (STEP_MARK.test(whole) ? '' : lines[0])
  // What stands between numbered steps are headings, remarks and risks.
  const numbered = lines.filter((line) => /^\d+[.)]\s/.test(line))
  const listed = numbered.length > 1 ? numbered : event.title || !title ? lines : lines.slice(1)
  const steps = textsOf(event.steps) ?? listed.map(wordsOf).filter(Boolean)
  return {
    title: (title && plainText(title)) || (isArabic ? 'خطة التنفيذ' : 'Implementation plan'),
    steps: steps.length > 0 ? steps : whole ? [whole] : [],
    risks: Array.isArray(event.risks) ? (textsOf(event.risks) ?? []) : [],
    raw,
  }
}

const wordsOf = (line: string): string => plainText(line.replace(STEP_MARK, ''))

const STEP_MARK = /^\s*(?:[-*•]|\d+[.)])\s+/

function textsOf(value: unknown): string[] | undefined {
  if (typeof value === 'string') return [value]
  return Array.isArray(value) ? value.filter((one) => typeof one === 'string') : undefined
}
