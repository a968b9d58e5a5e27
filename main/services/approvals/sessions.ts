import { logLine } from '../log/log.ts'
import { perSession } from '../perSession.ts'
import {
  commandRuleKey,
  type RuleRequest,
  type RuleVerdict,
  ruleKeyFor,
  ruleVerdict,
  uncoveredKeys,
} from './keys.ts'
import { clearRuleFile, loadRules, persistRules, type RuleSide, workspaceHashKey } from './ruleFiles.ts'

/** Only the latest sessions keep what they were allowed; denials are kept for all. */
const MAX_ALLOWING_SESSIONS = 50

interface SessionRules {
  allow: Set<string>
  deny: Set<string>
  /** Whose rules went into the sets, so that a revoked one can be taken out again. */
  workspaces: Set<string>
}

const sessions = perSession<SessionRules>()

/** At the start of every run: the session learns the workspace's standing rules. */
export function loadSessionRules(sessionId: string, workspace: string): void {
  const rules = rulesOf(sessionId)
  rules.workspaces.add(workspaceHashKey(workspace))
  for (const side of ['allow', 'deny'] as const) {
    for (const key of loadRules(side, workspace)) rules[side].add(key)
  }
  dropOldestPermissions()
}

/** What the user has said to requests of this kind before. */
export function sessionVerdict(sessionId: string, request: RuleRequest): RuleVerdict {
  return ruleVerdict(rulesOf(sessionId), request)
}

/**
 * "Always": for the session, and for the workspace when there is one to remember it for. A scope that the user typed
 * replaces the key of a command; the parts of a chain that it does not cover get keys of their own.
 */
export function rememberAllow(
  sessionId: string,
  workspace: string | null,
  request: RuleRequest,
  scope?: string,
): void {
  const key = scopeKey(request, scope)
  const keys = [key, ...(request.kind === 'command' ? uncoveredKeys(new Set([key]), textOf(request)) : [])]
  for (const allowed of keys) rulesOf(sessionId).allow.add(allowed)
  dropOldestPermissions()
  if (workspace !== null) persist('allow', sessionId, workspace, keys, request)
}

/** "Never": the request as it was, and in the workspace its wider scope too. */
export function rememberDeny(
  sessionId: string,
  workspace: string,
  request: RuleRequest,
  scope?: string,
): void {
  const key = ruleKeyFor(request)
  rulesOf(sessionId).deny.add(key)
  persist('deny', sessionId, workspace, [key, scopeKey(request, scope)], request)
}

/** Takes a revoked rule out of the open sessions; of every workspace when none is named. */
export function forgetRule(key: string, workspaceHash: string | null): void {
  for (const { allow, deny, workspaces } of sessions.values()) {
    if (workspaceHash !== null && !workspaces.has(workspaceHash)) continue
    allow.delete(key)
    deny.delete(key)
  }
}

/** Forgets what the open sessions were allowed and returns how many rules that were. */
export function clearApprovalRules(): number {
  let count = 0
  for (const { allow } of sessions.values()) {
    count += allow.size
    allow.clear()
  }
  return count
}

export const clearPersistentApprovalRules = (): number => clearRuleFile('allow')

/** The open sessions forget the denials too. */
export function clearPersistentDenyRules(): number {
  for (const { deny } of sessions.values()) deny.clear()
  return clearRuleFile('deny')
}

function rulesOf(sessionId: string): SessionRules {
  const known = sessions.get(sessionId)
  if (known) return known
  const rules: SessionRules = { allow: new Set(), deny: new Set(), workspaces: new Set() }
  sessions.set(sessionId, rules)
  return rules
}

function dropOldestPermissions(): void {
  const allowing = [...sessions.values()].filter(({ allow }) => allow.size > 0)
  for (const { allow } of allowing.slice(0, -MAX_ALLOWING_SESSIONS)) allow.clear()
}

function scopeKey(request: RuleRequest, scope = ''): string {
  return request.kind === 'command' && scope.trim() ? commandRuleKey(scope) : ruleKeyFor(request)
}

const textOf = ({ kind, title, payload }: RuleRequest): string =>
  (kind === 'command' ? payload.command : payload.toolName) ?? title

/** The answer holds for the session even when it cannot be kept. */
function persist(
  side: RuleSide,
  sessionId: string,
  workspace: string,
  keys: readonly string[],
  request: RuleRequest,
): void {
  rulesOf(sessionId).workspaces.add(workspaceHashKey(workspace))
  try {
    persistRules(side, workspace, keys, textOf(request))
  } catch (error) {
    logLine('warn', 'approvals', `a standing rule could not be saved: ${error}`)
  }
}
