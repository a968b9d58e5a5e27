import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { type JsonStore, jsonStore } from '../files/jsonStore.ts'
import { redactText } from '../log/redact.ts'

const APPROVAL_RULES_CAP = 100

interface ApprovalRuleEntry {
  /** What the rule was granted for. */
  command: string
  ts: number
}

/** By workspace, then by rule key. */
type RuleFile = Record<string, Record<string, ApprovalRuleEntry>>

export type RuleSide = 'allow' | 'deny'

export const approvalRulesPath = (): string => join(platform().paths.userData(), 'approval-rules.json')
export const denyRulesPath = (): string => join(platform().paths.userData(), 'approval-deny-rules.json')

export const RULE_FILES: Record<RuleSide, JsonStore<RuleFile>> = {
  allow: jsonStore(approvalRulesPath, parseRules, () => ({})),
  deny: jsonStore(denyRulesPath, parseRules, () => ({})),
}

/** A workspace in the files: any path to it that resolves alike gives the same key. */
export function workspaceHashKey(workspace: string): string {
  return createHash('sha1').update(resolve(workspace)).digest('hex').slice(0, 16)
}

/** The keys stored for a workspace. */
export function loadRules(side: RuleSide, workspace: string): Set<string> {
  return new Set(Object.keys(RULE_FILES[side].read()[workspaceHashKey(workspace)] ?? {}))
}

/** Adds rules or renews them. The oldest ones of the workspace give way when there are too many. */
export function persistRules(
  side: RuleSide,
  workspace: string,
  keys: readonly string[],
  command: string,
): void {
  const entry: ApprovalRuleEntry = { command: redactText(command).text.slice(0, 300), ts: Date.now() }
  const hash = workspaceHashKey(workspace)
  RULE_FILES[side].change((file) => {
    const others = Object.entries(file[hash] ?? {}).filter(([key]) => !keys.includes(key))
    const newest = [...others, ...keys.map((key) => [key, entry] as const)]
      // A rule from a day when the clock ran ahead is no newer than this one.
      .sort(([, a], [, b]) => Math.min(a.ts, entry.ts) - Math.min(b.ts, entry.ts))
      .slice(-APPROVAL_RULES_CAP)
    return { ...file, [hash]: Object.fromEntries(newest) }
  })
}

/** Deletes one of the files and returns how many rules it held. */
export function clearRuleFile(side: RuleSide): number {
  const count = Object.values(RULE_FILES[side].read()).flatMap(Object.keys).length
  rmSync(side === 'allow' ? approvalRulesPath() : denyRulesPath(), { force: true })
  return count
}

function parseRules(raw: unknown): RuleFile | null {
  if (!isRecord(raw)) return null
  return Object.fromEntries(
    Object.entries(raw)
      .filter(([, rules]) => isRecord(rules))
      .map(([hash, rules]) => [hash, parseWorkspace(rules as Record<string, unknown>)]),
  )
}

function parseWorkspace(rules: Record<string, unknown>): Record<string, ApprovalRuleEntry> {
  return Object.fromEntries(
    Object.entries(rules).flatMap(([key, entry]) =>
      isRecord(entry) ? [[key, { command: String(entry.command ?? ''), ts: Number(entry.ts) || 0 }]] : [],
    ),
  )
}
