import type { ApprovalRuleListing } from '../../../shared/security.ts'
import { approvalRulesPath, RULE_FILES, workspaceHashKey } from './ruleFiles.ts'
import { forgetRule } from './sessions.ts'

/** All standing rules by workspace, the newest first; the workspace that is named stands in front. */
export function list(workspace = ''): ApprovalRuleListing {
  const known = workspace.trim()
  const knownHash = known && workspaceHashKey(known)
  const groups = new Map<string, ApprovalRuleListing['groups'][number]>()
  for (const side of ['allow', 'deny'] as const) {
    for (const [workspaceHash, rules] of Object.entries(RULE_FILES[side].read())) {
      const group = groups.get(workspaceHash) ?? {
        workspace: workspaceHash === knownHash ? known : workspaceHash,
        workspaceHash,
        rules: [],
      }
      groups.set(workspaceHash, group)
      for (const [key, entry] of Object.entries(rules))
        group.rules.push({ key, ...entry, allow: side === 'allow' })
    }
  }
  for (const { rules } of groups.values()) rules.sort((a, b) => b.ts - a.ts)
  return {
    groups: [...groups.values()].sort(
      (a, b) => Number(b.workspaceHash === knownHash) - Number(a.workspaceHash === knownHash),
    ),
    total: [...groups.values()].reduce((sum, { rules }) => sum + rules.length, 0),
    file: approvalRulesPath(),
  }
}

/**
 * Takes a rule back, permission and denial alike, also in the sessions that are open. Without a workspace, or with
 * "*", in all of them. Returns how many rules were removed.
 */
export function revoke(workspace: string | undefined, key: string): number {
  const rule = key.trim()
  if (!rule) return 0
  const place = workspace?.trim()
  const hash = place && place !== '*' ? workspaceHashKey(place) : null
  let count = 0
  for (const file of Object.values(RULE_FILES)) {
    file.change((workspaces) => {
      const kept = Object.entries(workspaces).map(([at, rules]) => {
        if ((hash !== null && at !== hash) || !Object.hasOwn(rules, rule)) return [at, rules] as const
        count += 1
        const { [rule]: _revoked, ...others } = rules
        return [at, others] as const
      })
      return Object.fromEntries(kept.filter(([, rules]) => Object.keys(rules).length > 0))
    })
  }
  forgetRule(rule, hash)
  return count
}
