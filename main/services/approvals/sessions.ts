import { logLine } from '../log/log.ts'
import { perSession } from '../perSession.ts'
import {
  allowableKeys,
  type RuleRequest,
  type RuleVerdict,
  ruleKeysFor,
  ruleMatches,
  ruleVerdict,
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
 * takes the place of the command. No rule is kept for what could run anything.
 */
export function rememberAllow(
  sessionId: string,
  workspace: string | null,
  request: RuleRequest,
  scope?: string,
): void {
  const keys =
    request.kind === 'command' ? allowableKeys(scope?.trim() || textOf(request)) : ruleKeysFor(request)
  for (const key of keys) rulesOf(sessionId).allow.add(key)
  dropOldestPermissions()
  if (workspace !== null) persist('allow', sessionId, workspace, keys, request)
}

/** "Never": what the card names. Denials are exact, so a wider scope that was typed denies the request itself too. */
export function rememberDeny(sessionId: string, workspace: string, request: RuleRequest, scope = ''): void {
  const own = ruleKeysFor(request)
  const typed =
    request.kind === 'command' && scope.trim()
      ? ruleKeysFor({ ...request, payload: { command: scope } })
      : own
  const keys = [...new Set([...typed, ...own.filter((key) => ruleMatches(new Set(typed), key))])]
  for (const key of keys) rulesOf(sessionId).deny.add(key)
  persist('deny', sessionId, workspace, keys, request)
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
  if (keys.length === 0) return
  rulesOf(sessionId).workspaces.add(workspaceHashKey(workspace))
  try {
    persistRules(side, workspace, keys, textOf(request))
  } catch (error) {
    logLine('warn', 'approvals', `a standing rule could not be saved: ${error}`)
  }
}
