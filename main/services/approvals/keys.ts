import { METHODS } from 'node:http'
import type { ApprovalPayload } from '../../../shared/run/run.ts'
import { classifyCommand } from '../safety/risk.ts'
import { type CommandPart, commandParts } from './commandParts.ts'
import { isOpenEnded, programName } from './openEnded.ts'

/** What standing rules look at in an approval request. */
export interface RuleRequest {
  kind: string
  title: string
  detail?: string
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
  'gh',
  'glab',
])

/** The keys under which an answer to this request is remembered: of a chain, one for each command. */
export function ruleKeysFor({ kind, detail = '', payload }: RuleRequest): string[] {
  if (kind === 'command') return keysOf(essentialParts(payload.command ?? ''))
  // Its detail names server and tool: another server may have a tool of the same name.
  return [kind === 'mcp' ? `mcp:${detail}` : kind || 'unknown']
}

/** The keys that may be allowed for good, of a command or of a scope that the user typed. */
export const allowableKeys = (command: string): string[] =>
  keysOf(essentialParts(command).filter(({ words }) => !isOpenEnded(words, subcommandOf(words))))

/** Whether "always" can keep its word: the rules for this very request would let it through the next time. */
export const isRememberable = (request: RuleRequest): boolean =>
  ruleVerdict({ allow: new Set(ruleKeysFor(request)), deny: new Set() }, request) === 'allow'

/** What the rules of a command are called on its card; typed there, the text gives the same rules. */
export const scopeText = (command: string): string => textOfRules(essentialParts(command))

/** The same where a command can be refused for good but not allowed: what is risky in it, not the `echo` beside it. */
export function refusalScopeText(command: string): string {
  const parts = essentialParts(command)
  const risky = parts.filter(
    ({ words }) =>
      isOpenEnded(words, subcommandOf(words)) || classifyCommand(words.join(' ')).level !== 'safe',
  )
  return textOfRules(risky.length > 0 ? risky : parts.slice(0, 1))
}

const textOfRules = (parts: readonly CommandPart[]): string =>
  keysOf(parts)
    .map((key) => key.slice('cmd:'.length))
    .join(' && ')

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
): RuleVerdict {
  if (request.kind !== 'command') {
    const [key = ''] = ruleKeysFor(request)
    if (rules.deny.has(key)) return 'deny'
    return ruleMatches(rules.allow, key) ? 'allow' : null
  }
  const command = request.payload.command ?? ''
  const { parts, complete } = commandParts(command)
  if (parts.flatMap(deniableKeys).some((key) => rules.deny.has(key))) return 'deny'
  const asked = essentialParts(command)
  const isAllowed = complete && asked.length > 0 && asked.every((part) => isCovered(rules.allow, part))
  return isAllowed ? 'allow' : null
}

const isCovered = (allowed: ReadonlySet<string>, { words, isBare }: CommandPart): boolean =>
  isBare && !isOpenEnded(words, subcommandOf(words)) && ruleMatches(allowed, keyOf(words))

/** A denial holds by whatever path the program is called. */
const deniableKeys = ({ words: [head = '', ...rest] }: CommandPart): string[] => [
  keyOf([head, ...rest]),
  keyOf([programName(head), ...rest]),
]

/** A change of folder before the actual command asks for nothing. */
function essentialParts(command: string): CommandPart[] {
  const { parts } = commandParts(command)
  const rest = parts.filter(({ words, isBare }) => !isBare || words[0] !== 'cd' || words.length > 2)
  return rest.length > 0 ? rest : parts
}

const keysOf = (parts: readonly CommandPart[]): string[] => [
  ...new Set(parts.filter(({ words }) => words.length > 0).map(({ words }) => keyOf(words))),
]

/** "cmd:" and the command's first word, or its first two: `git push --force` gives "cmd:git push". */
function keyOf(words: readonly string[]): string {
  const sub = subcommandOf(words)
  return `cmd:${words[0] ?? ''}${sub === undefined ? '' : ` ${sub}`}`.toLowerCase()
}

/** Tools that reach the web write the address behind the HTTP method, or behind their own name. */
const REACHES_WEB = new Set(
  [...METHODS, 'browser_navigate', 'browser_tabs'].map((name) => name.toLowerCase()),
)

function subcommandOf([head = '', ...rest]: readonly string[]): string | undefined {
  const program = programName(head)
  const address = REACHES_WEB.has(program) ? rest.find((word) => word.includes('://')) : undefined
  if (address !== undefined) return originOf(address)
  return MULTI_TOKEN_CMDS.has(program) ? rest[0] : undefined
}

/** A rule for an address covers its host; what has none, such as a file, is covered by itself alone. */
const originOf = (address: string): string =>
  /^https?:/i.test(address) && URL.canParse(address) ? new URL(address).origin : address
