import type { PlanChoice } from '../../../../shared/bridge/agent.ts'
import type { PermissionMode } from '../../../../shared/run/vocabulary.ts'
import { perSession } from '../../../services/perSession.ts'
import { getSessionTaskMode, setPermissionOverride, setSessionTaskMode } from './modes.ts'
import { enqueueSystemNote, steer } from './queue.ts'

export interface ProposedPlan {
  title: string
  steps: string[]
  risks: string[]
}

const plans = perSession<{ plan: ProposedPlan; approved: boolean }>()

/** Keeps the plan that the agent proposes, in place of an earlier one. */
export function submitSessionPlan(sessionId: string, plan: ProposedPlan): void {
  plans.set(sessionId, { plan, approved: false })
}

/** The plan that the session works by, until there is a newer one. */
export function getApprovedPlan(sessionId: string): ProposedPlan | null {
  const found = plans.get(sessionId)
  return found?.approved ? found.plan : null
}

const APPROVALS = {
  auto: { mode: 'autoEdit', note: 'Plan approved, execute autonomously.' },
  manual: { mode: 'default', note: 'Plan approved, ask before each edit/command.' },
  revise: null,
} as const satisfies Record<PlanChoice, { mode: PermissionMode; note: string } | null>

/**
 * What the user makes of the plan. An approval decides how much the run that carries it out may do by itself.
 * Returns whether it also ended the session's "plan" task mode, which the page has to be told.
 */
export function applyPlanApproval(
  sessionId: string,
  choice: PlanChoice,
  feedback = '',
): { taskModeEnded: boolean } {
  const approval = APPROVALS[choice]
  if (!approval) {
    plans.delete(sessionId)
    setPermissionOverride(sessionId, null)
    if (feedback.trim()) steer(sessionId, `Plan feedback — revise the plan accordingly: ${feedback.trim()}`)
    return { taskModeEnded: false }
  }
  const submitted = plans.get(sessionId)
  if (submitted) submitted.approved = true
  setPermissionOverride(sessionId, approval.mode)
  enqueueSystemNote(sessionId, approval.note)
  const taskModeEnded = getSessionTaskMode(sessionId) === 'plan'
  if (taskModeEnded) setSessionTaskMode(sessionId, 'build')
  return { taskModeEnded }
}

export function planToText({ title, steps, risks }: ProposedPlan): string {
  return [
    `Plan: ${title}`,
    ...steps.map((step, index) => `${index + 1}. ${step}`),
    ...(risks.length > 0 ? [`Risks: ${risks.join('; ')}`] : []),
  ].join('\n')
}
