import type { ApprovalPayload } from '../../../shared/run/run.ts'
import { commandParts } from './commandParts.ts'

/** What standing rules look at in an approval request. */
export interface RuleRequest {
  kind: string
  title: string
  payload: ApprovalPayload
}

export type RuleVerdict = 'allow' | 'deny' | null

/** Commands that act through a subcommand, which belongs to their key. */
const MULTI_TOKEN_CMDS = new Set([
  'git',
  'npm',
  'npx',
  'yarn',
  'pnpm',
  'docker',
  'kubectl',
  'cargo',
  'python',
  'pip',
])

/** "cmd:" and the command's first word, or its first two: `git push --force` gives "cmd:git push". */
export function commandRuleKey(command: string): string {
  const [head = '', sub] = command.trim().toLowerCase().split(/\s+/)
  return sub && MULTI_TOKEN_CMDS.has(head) ? `cmd:${head} ${sub}` : `cmd:${head}`
}

/** The key under which an answer to this request is remembered. */
export function ruleKeyFor({ kind, payload }: RuleRequest): string {
  if (kind === 'command') return commandRuleKey(essentialParts(payload.command ?? '')[0] ?? '')
  if (kind === 'mcp') return `mcp:${payload.toolName ?? ''}`
  return kind || 'unknown'
}

/** Whether stored keys cover a key: the key itself, or a command's first word alone. */
export function ruleMatches(stored: ReadonlySet<string>, key: string): boolean {
  if (stored.has(key)) return true
  return (
    key.startsWith('cmd:') &&
    [...stored].some((rule) => rule.startsWith('cmd:') && key.startsWith(`${rule} `))
  )
}

/**
 * What the rules say to a request. Of a chained command one denied part denies, and every part must be allowed.
 * Denials beat permissions.
 */
export function ruleVerdict(
  rules: { allow: ReadonlySet<string>; deny: ReadonlySet<string> },
  request: RuleRequest,
  denies = (deny: ReadonlySet<string>, key: string) => deny.has(key),
): RuleVerdict {
  const key = ruleKeyFor(request)
  if (request.kind !== 'command') {
    if (denies(rules.deny, key)) return 'deny'
    return ruleMatches(rules.allow, key) ? 'allow' : null
  }
  const command = request.payload.command ?? ''
  const { parts, complete } = commandParts(command)
  if ([key, ...parts.map(commandRuleKey)].some((part) => denies(rules.deny, part))) return 'deny'
  return complete && uncoveredKeys(rules.allow, command).length === 0 ? 'allow' : null
}

/** The keys of a command's parts that the allowed ones leave open. */
export function uncoveredKeys(allowed: ReadonlySet<string>, command: string): string[] {
  return [...new Set(essentialParts(command).map(commandRuleKey))].filter((key) => !ruleMatches(allowed, key))
}

/** A change of folder before the actual command asks for nothing. */
function essentialParts(command: string): string[] {
  const rest = commandParts(command).parts.filter((part) => !CHANGE_OF_FOLDER.test(part))
  return rest.length > 0 ? rest : [command]
}

const CHANGE_OF_FOLDER = /^cd(?:\s+(?:"[^"]*"|'[^']*'|[^\s"'<>]+))?$/
