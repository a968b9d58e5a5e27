import { PUSHES } from '../../../shared/bridge/pushes.ts'
import { auditAppend, sendSecurityEvent } from '../log/audit.ts'
import { redactText } from '../log/redact.ts'
import { commandForms, MAX_COMMAND } from './commandForms.ts'
import { F_FLAG, INTO, line, OPTIONS, R_FLAG, RF_FLAG, SAME_STATEMENT, SYSTEM_DIRECTORY } from './patterns.ts'

type Refusal = readonly [pattern: RegExp, reason: string]

/** What the agent may never propose: refused before anybody is asked. The text counts, quoted or not. */
const DANGEROUS_COMMANDS: readonly Refusal[] = [
  [
    line`\brm\s+${OPTIONS}${RF_FLAG}\s+["']?(?:\/\*|\/|~|\$HOME)["']?(?:\s|$|\/)`,
    'recursive-force rm targeting / or ~ or /* or $HOME',
  ],
  [
    line`\brm\s+${OPTIONS}${R_FLAG}\s+${OPTIONS}${F_FLAG}\s+["']?(?:\/|~|\$HOME)`,
    'recursive-force rm targeting / or ~ or /* or $HOME',
  ],
  [line`\brm\s+${OPTIONS}${RF_FLAG}\s+${SYSTEM_DIRECTORY}`, 'recursive-force rm on a system directory'],
  [line`\bmkfs\b`, 'mkfs (filesystem destruction)'],
  [line`\bdd\s[^\n]*of=\/dev\/`, 'dd raw write to a device'],
  [line`:\(\)\{.*\};:`, 'fork bomb'],
  [line`\b(?:shutdown|reboot|halt|poweroff)\b`, 'host power control'],
  [line`>\s*\/dev\/sd[a-z]\b`, 'raw write to a block device'],
  [line`\bformat\s+[a-z]:`, 'format a drive'],
  [line`\bdiskpart\b`, 'diskpart (disk partitioning)'],
  [line`\bcurl[^\n|]*\|\s*(?:sh|bash)\b`, 'piping curl into a shell'],
  [line`\bwget[^\n|]*\|\s*(?:sh|bash)\b`, 'piping wget into a shell'],
  [line`\bsudo\s+rm\b`, 'sudo rm'],
  [line`\bchmod\s+777\s+\/(?:etc|usr|bin|lib|boot)\b`, 'chmod 777 on a system directory'],
]

/** What no shell of the program ever starts, whoever typed it and whatever was allowed. */
const HARD_DENY: readonly Refusal[] = [
  [
    line`rm\s+${OPTIONS}${RF_FLAG}\s+["']?(?:\/\*?|~|\$HOME|\$\{HOME\})(?:["'/\s]|$)`,
    'recursive force delete of / or the home directory',
  ],
  [
    line`rm\s+${R_FLAG}(?:\s+${F_FLAG})+\s+["']?(?:\/|~|\$HOME)`,
    'recursive+force delete of / or the home directory',
  ],
  [line`rm\s+${OPTIONS}${RF_FLAG}\s+${SYSTEM_DIRECTORY}`, 'recursive force delete of a system directory'],
  [
    line`\bRemove-Item\b(?=${SAME_STATEMENT}-Recurse\b)(?=${SAME_STATEMENT}-Force\b)${SAME_STATEMENT}[\s"'](?:[a-z]:\\|\/|~)(?:["'\s]|$)`,
    'PowerShell recursive force delete of a root path',
  ],
  [line`\bmkfs\b`, 'filesystem format'],
  [line`\bdd\b${SAME_STATEMENT}\bof=\s*["']?(?:\/dev\/|[a-z]:\\)`, 'raw device/block write'],
  [line`>\s*\/dev\/(?:sd|nvme|hd|vd|disk)`, 'raw block device overwrite'],
  [line`\bformat\s+[a-z]:`, 'drive format'],
  [line`\bdiskpart\b`, 'disk partitioning'],
  [line`:\s*\(\s*\)\s*\{\s*:\s*\|\s*:\s*&\s*\}\s*;\s*:`, 'fork bomb'],
  [line`\b(?:shutdown|poweroff|halt|reboot)\b`, 'host power control'],
  [line`\b(?:curl|wget)${INTO}(?:sh|bash|zsh|dash|fish)\b`, 'remote script piped into a shell'],
  [
    line`\bbase64\s+(?:-[a-z]+\s+)*-d${SAME_STATEMENT}\|\s*(?:sh|bash|zsh|dash)\b`,
    'encoded payload piped into a shell',
  ],
  [
    line`\b(?:env|printenv)\b${INTO}(?:curl|wget|nc|ncat|netcat|ftp|telnet)\b`,
    'environment dump piped into a network tool',
  ],
  [line`\bcat\s+\/proc\/\d+\/environ\b`, 'process credential dump'],
  [line`\breg\s+(?:delete|add)\s+HK`, 'Windows registry edit'],
]

/** Throws when the agent's tools must not even ask for the command. */
export function assertCommandSafe(command: string): void {
  assertCommandLength(command, MAX_COMMAND)
  const reason = reasonIn(DANGEROUS_COMMANDS, command)
  if (reason === undefined) return
  throw new Error(
    `BLOCKED_DANGEROUS_COMMAND: ${reason} — refused by the VAVEDI safety guard before execution.`,
  )
}

/** The last check before a shell starts. A refusal is recorded, shown to the page and thrown. */
export function assertHardCommandSafe(command: string): void {
  assertCommandLength(command, MAX_COMMAND)
  const reason = reasonIn(HARD_DENY, command)
  if (reason === undefined) return
  const cmd = redactText(command).text.slice(0, 200)
  auditAppend('term_blocked', { cmd, reason, source: 'hard-deny' })
  sendSecurityEvent(PUSHES.onTermBlocked, { cmd, reasons: [reason] })
  throw new Error(
    `BLOCKED_DANGEROUS_COMMAND: ${reason} — refused by the VAVEDI service guard before any process was started.`,
  )
}

/** Throws when a command is longer than whoever must read it can take. */
export function assertCommandLength(command: string, limit: number): void {
  if (command.length <= limit) return
  throw new Error(
    `COMMAND_TOO_LONG: the command has ${command.length} characters; no more than ${limit} can be checked before it runs. Put it into a script file with write_file, and run that file.`,
  )
}

function reasonIn(list: readonly Refusal[], command: string): string | undefined {
  const forms = commandForms(command)
  return list.find(([pattern]) => forms.some((form) => pattern.test(form)))?.[1]
}
