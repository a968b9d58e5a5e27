import { logLine } from '../log/log.ts'
import { DECISION_HINTS, type DecisionHint } from './hints.ts'
import { allowableKeys, type RuleRequest, type RuleVerdict, ruleMatches, ruleVerdict } from './keys.ts'
import { loadRules, persistRules, type RuleSide } from './ruleFiles.ts'

/** Each decision that may come from outside: what it means, and the file that remembers it. */
const APPROVAL_ACTIONS = {
  once: { action: 'allow', persisted: null },
  always: { action: 'always', persisted: 'allow' },
  deny: { action: 'deny', persisted: null },
  never: { action: 'never', persisted: 'deny' },
} as const

type RefusalCode = 'UNKNOWN_APPROVAL_ACTION' | 'INVALID_APPROVAL_REQUEST' | 'INVALID_APPROVAL_WORKSPACE'

export type ApprovalDecisionResult =
  | {
      ok: true
      action: (typeof APPROVAL_ACTIONS)[keyof typeof APPROVAL_ACTIONS]['action']
      persisted: RuleSide | null
      hint: DecisionHint
    }
  | { ok: false; action: 'deny'; persisted: null; hint: DecisionHint; error: RefusalCode }

/** What the workspace's standing rules say to a request. A denial covers everything that begins like it. */
export function ruleDecision(workspace: string, request: RuleRequest): RuleVerdict {
  const rules = { allow: loadRules('allow', workspace), deny: loadRules('deny', workspace) }
  return ruleVerdict(rules, request, ruleMatches)
}

/** Checks a decision that came from outside and records it. What it does not understand grants nothing. */
export function decideApproval(decision: {
  requestId: string
  workspace: string
  key: string
  command: string
  action: string
  actor?: string
}): ApprovalDecisionResult {
  const { command, action, actor = 'local' } = decision
  if (!isApprovalAction(action)) {
    logLine('warn', 'varova-approval', `rejected unknown action ${JSON.stringify(action)} — failing closed`)
    return refuse('UNKNOWN_APPROVAL_ACTION')
  }
  const requestId = oneLine(decision.requestId, 120)
  const key = oneLine(decision.key, 200)
  const workspace = decision.workspace.trim()
  if (!requestId || !key) return refuse('INVALID_APPROVAL_REQUEST')

  const { action: wanted, persisted: side } = APPROVAL_ACTIONS[action]
  if (side && !workspace) return refuse('INVALID_APPROVAL_WORKSPACE')
  const keys = side === 'allow' && key.startsWith('cmd:') ? allowableKeys(key.slice('cmd:'.length)) : [key]
  // "Always" without a rule that may be kept holds for this once.
  const canonical = keys.length > 0 ? wanted : 'allow'
  const persisted = keys.length > 0 ? side : null
  if (persisted) persistRules(persisted, workspace, keys, command.replace(/[\r\n]/g, ' '))
  logLine(
    'info',
    'varova-approval',
    `${requestId.slice(0, 8)} action=${canonical} key=${key.slice(0, 48)} persisted=${persisted ?? 'none'} actor=${actor.slice(0, 80)}`,
  )
  return { ok: true, action: canonical, persisted, hint: DECISION_HINTS[canonical] }
}

const isApprovalAction = (action: string): action is keyof typeof APPROVAL_ACTIONS =>
  Object.hasOwn(APPROVAL_ACTIONS, action)

const oneLine = (text: string, limit: number): string =>
  text
    .trim()
    .slice(0, limit)
    .replace(/[\r\n]/g, '')

const refuse = (error: RefusalCode): ApprovalDecisionResult => ({
  ok: false,
  action: 'deny',
  persisted: null,
  hint: DECISION_HINTS[error],
  error,
})
