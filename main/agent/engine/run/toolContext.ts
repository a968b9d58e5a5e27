import { TASK_MODE_SPECS } from '../../prompts/taskModes.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { askUser } from '../approval/ask.ts'
import { gate } from '../approval/gate.ts'
import { trackGoalTodos } from '../session/goals.ts'
import { type ProposedPlan, planToText, submitSessionPlan } from '../session/plans.ts'
import { callMcpTool } from './mcpServers.ts'
import { currentMode, type Run } from './run.ts'

/** What the tools of one pass work with. Made anew for each: a plan may have been approved since the last. */
export function makeCtx(run: Run): ToolContext {
  const { workspace, signal, mcpServers, sink } = run
  const { sessionId } = run.params
  const mode = currentMode(run)
  // Plan permission mode outranks the task mode: a "build" run in plan mode still gets the hint of
  // "plan".
  const { denyHint } = TASK_MODE_SPECS[mode === 'plan' ? 'plan' : run.taskMode]
  return {
    workspace,
    sessionId,
    signal,
    mcpServers,
    emit(event) {
      if (event.type === 'todo') trackGoalTodos(sessionId, event.todos)
      sink.emit(event)
    },
    approve: (request) => gate(run, request),
    ...(denyHint && { denyHint }),
    fullAccess: mode === 'fullAccess',
    callMcpTool: callMcpTool(run),
    askUser: (question, choices, allowText) => askQuestion(run, question, choices, allowText),
    onPlan: (plan) => submitPlan(run, plan),
  }
}

/** The user's answer; empty when they dismiss the question or give none. */
async function askQuestion(
  run: Run,
  question: string,
  choices: string[] = [],
  allowText = true,
): Promise<string> {
  const decision = await askUser(run, {
    kind: 'question',
    title: 'Agent question',
    detail: question,
    payload: { choices, allowText },
  })
  return decision?.action === 'answer' || decision?.action === 'allow' ? (decision.value ?? '') : ''
}

function submitPlan({ params, flags, sink }: Run, plan: ProposedPlan): void {
  const { sessionId } = params
  flags.planSubmitted = true
  // Stored as not approved, so a new proposal also ends the validity of an approved one. It comes
  // before the event because an approval can only mark a plan that is already stored.
  submitSessionPlan(sessionId, plan)
  sink.emit({ type: 'plan_ready', plan: planToText(plan), sessionId, ...plan })
}
