import { commandForms, MAX_COMMAND, segmentsOf } from './commandForms.ts'
import { line, OPTIONS, SYSTEM_DIRECTORY } from './patterns.ts'
import { DANGER_RULES, type RiskRule, WARN_RULES } from './riskRules.ts'

export interface RiskVerdict {
  level: 'safe' | 'warn' | 'danger'
  /** Fixed texts, shown on the approval card. Empty exactly when the level is "safe". */
  reasons: string[]
}

const ENDLESS_INPUT = line`<\s*\/dev\/(?:zero|urandom)\b`
const SYSTEM_OVERWRITE = line`>\s*\/(?:etc|usr|bin|boot|sys|proc)\b`
const ENCODED_PAYLOAD = line`-enc(?:odedcommand)?\s+[a-z0-9+/=]{40}|echo\s+[a-z0-9+/=]{60,}\s*\|\s*base64\s+-d|(?:\\x[0-9a-f]{2}){16}`

/** A variable or a substitution that stands where the command's name should. */
const HEAD = String.raw`^(?:\$\{?[A-Za-z_]\w*\}?|\$\([^)]*\)|\x60[^\x60]*\x60|%[A-Za-z_]\w*%)`
const INDIRECT = new RegExp(String.raw`${HEAD}\s|(?:\bsudo\s+|\w)\$\(\s*\$\(`)
const BEHIND_HEAD = new RegExp(String.raw`${HEAD}\s*(.+)$`)

const INLINE_INTERPRETER = [
  line`\b(?:python3?|node|deno|bun|perl|ruby|php|lua)\s+${OPTIONS}-[ce]\b`,
  line`\bpowershell(?:\.exe)?\s[^\n]*(?:-enc(?:odedcommand)?|-\s*command)\b`,
  line`\bpwsh\b[^\n]*-c\b`,
  line`\b(?:bash|sh)\s+-c\b`,
]
const INTERPRETER_NAME = line`\b(?:python3?|node|perl|ruby|php|powershell|pwsh|bash|sh)\b`

/** Rates a command line by its text alone, before anything runs it. */
export function classifyCommand(command: string): RiskVerdict {
  const found = new Map<string, RiskRule['level']>()
  const add = (level: RiskRule['level'], reason: string) => {
    if (!found.has(reason)) found.set(reason, level)
  }

  if (command.length > MAX_COMMAND) add('danger', 'too long to be rated as a whole')
  const forms = commandForms(command)
  const isIn = (pattern: RegExp) => forms.some((form) => pattern.test(form))
  const segments = segmentsOf(command)
  for (const { pattern, level, reason } of [...DANGER_RULES, ...WARN_RULES]) {
    if (segments.some((segment) => pattern.test(segment))) add(level, reason)
  }
  if (isIn(ENDLESS_INPUT)) add('warn', 'feeding /dev/zero or /dev/urandom into a command')
  if (isIn(SYSTEM_OVERWRITE)) add('danger', 'redirect overwriting a system path')
  if (isIn(ENCODED_PAYLOAD)) {
    add(
      'danger',
      'encoded payload (PowerShell -EncodedCommand / base64 pipe / hex escape) — review the decoded content first',
    )
  }
  if (forms.some(rmTargetsRoot)) {
    add('danger', 'rm with recursive+force targeting / or ~ or a system directory')
  }
  const trimmed = segments.map((segment) => segment.trim())
  if (trimmed.some((segment) => INDIRECT.test(segment))) {
    add('warn', 'command assembled from a variable or substitution (indirection)')
    if (trimmed.some(hidesDestruction) || forms.some(hasDestructivePattern)) {
      add('danger', 'destructive pattern behind variable/substitution indirection')
    }
  }
  if (INLINE_INTERPRETER.some(isIn)) {
    const name = INTERPRETER_NAME.exec(forms.at(-1) ?? '')?.[0] ?? 'interpreter'
    add('warn', `inline interpreter payload (${name} -c/-e) — arbitrary code`)
    if (forms.some(hasDestructivePattern)) {
      add('danger', 'destructive pattern hidden inside an inline interpreter payload')
    }
  }

  const levels = [...found.values()]
  return {
    level: levels.includes('danger') ? 'danger' : levels.length > 0 ? 'warn' : 'safe',
    reasons: [...found.keys()],
  }
}

/** The unknown command could be `rm`: its arguments are read as if it were. */
function hidesDestruction(segment: string): boolean {
  const rest = BEHIND_HEAD.exec(segment)?.[1]
  return rest !== undefined && (rmTargetsRoot(`rm ${rest}`) || hasDestructivePattern(rest))
}

const hasDestructivePattern = (text: string): boolean =>
  DANGER_RULES.some(({ pattern }) => pattern.test(text)) || rmTargetsRoot(text)

const ROOT_ISH = /^(?:\/(?:\*|\.{2,3})?|(?:~|\$HOME|\$\{HOME\})(?:\/\*)?|\.{1,3})$/i
const SYSTEM = new RegExp(`^${SYSTEM_DIRECTORY}`)

/** `rm`, recursive and forced, on the root, the home, the current or a system folder, with its flags in any order. */
function rmTargetsRoot(text: string): boolean {
  return text.split(/&&|\|\||[;\n|]/).some((piece) => {
    const plain = piece.replace(/["'\s]+/g, ' ').trim()
    const [, options = '', targets = ''] = /\brm((?: -[\w-]+)*) (.+)/i.exec(plain) ?? []
    const recursive = / -[a-z]*r|--recursive\b/i.test(options)
    const forced = / -[a-z]*f|--force\b/i.test(options)
    if (!recursive || !forced) return false
    return targets.split(' ').some((target) => ROOT_ISH.test(target) || SYSTEM.test(target))
  })
}
