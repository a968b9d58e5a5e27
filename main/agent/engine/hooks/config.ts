import { realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { withTimeout } from '../../../../shared/base/async.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import { platform } from '../../../platform/index.ts'
import { type FolderFile, readFolderFile } from '../../../services/files/folderFile.ts'
import { isTracked } from '../../../services/git/tracked.ts'
import { logOnce } from '../../../services/log/logOnce.ts'
import { type AskForHooks, areAgreed } from './consent.ts'

/** `PreCompact`, `SubagentStop` and `Notification` may stand in a file, but nothing starts them. */
const HOOK_NAMES = [
  'PreToolUse',
  'PostToolUse',
  'SessionStart',
  'SessionEnd',
  'UserPromptSubmit',
  'PreCompact',
  'Stop',
  'SubagentStop',
  'Notification',
] as const

export type HookName = (typeof HOOK_NAMES)[number]

/** A shell command of the user's own. */
export interface HookRule {
  command: string
  /** A regular expression for the names of tools; without one the rule holds for all. */
  matcher?: string
  timeoutMs?: number
}

/** In the order in which they run. */
export type HookConfig = { readonly [Name in HookName]?: readonly HookRule[] }

const MAX_TIMEOUT_MS = 60_000
const FILE = 'hooks.json'
const TRUST_MARKER = join('.varova', 'hooks-trusted')
/** A run waits for the answer, but the user's own hooks must not fall silent because the machine is busy. */
const GIT_MS = 5000

/**
 * The hooks of a workspace that the user trusts, then the user's own. Read anew for each run: a change of the files, or
 * of the trust, holds from the next run on.
 */
export async function loadHooks(workspace: string, ask: AskForHooks): Promise<HookConfig> {
  const own = usersFile()
  const found = readFolderFile(workspace, join('.varova', FILE))
  // In the home folder the two are one file.
  const isForeign = found !== null && found.path !== own?.path
  const theirs = isForeign && (await isTrusted(workspace)) ? rulesIn(found) : {}
  const commands = HOOK_NAMES.flatMap((name) =>
    (theirs[name] ?? []).map((rule) => `${name}: ${rule.command}`),
  )
  // The marker may have come in an archive, along with the hooks.
  const isWanted = found !== null && commands.length > 0 && (await areAgreed(found, commands, ask))
  const configs = [isWanted ? theirs : {}, own ? rulesIn(own) : {}]
  return Object.fromEntries(HOOK_NAMES.map((name) => [name, configs.flatMap((config) => config[name] ?? [])]))
}

/** The user may keep a link there to wherever they like. */
function usersFile(): FolderFile | null {
  try {
    const path = realpathSync(join(platform().paths.dotFolder(), FILE))
    return readFolderFile(dirname(path), basename(path))
  } catch {
    return null
  }
}

/** Hooks run whatever they like: those of somebody else's folder wait until the user has made the marker there. */
async function isTrusted(workspace: string): Promise<boolean> {
  const marker = readFolderFile(workspace, TRUST_MARKER)
  if (!marker) {
    logOnce('warn', 'hooks', '[varova] workspace hooks ignored until you create .varova/hooks-trusted')
    return false
  }
  // A link could pass off any file as the marker.
  const isItself = marker.path === join(realpathSync(workspace), TRUST_MARKER)
  const hasCome = !isItself || (await withTimeout(isTracked(marker.path), GIT_MS, 'LATE').catch(() => true))
  if (!hasCome) return true
  const reason = 'the marker .varova/hooks-trusted came with the repository'
  logOnce('warn', 'hooks', `[varova] workspace hooks ignored: ${reason}`)
  return false
}

function rulesIn({ path, size, bytes }: FolderFile): HookConfig {
  const isWhole = size === bytes.length
  const rules = isWhole ? parseRecord(bytes.toString('utf8').trim()) : null
  if (!rules) {
    const reason = isWhole ? 'it holds no JSON object' : 'it is too large'
    logOnce('warn', 'hooks', `[varova] ignoring ${path}: ${reason}`)
  }
  return Object.fromEntries(HOOK_NAMES.map((name) => [name, rulesOf(rules?.[name])]))
}

function rulesOf(listed: unknown): HookRule[] {
  const records = Array.isArray(listed) ? listed.filter(isRecord) : []
  return records.flatMap(({ command, matcher, timeoutMs }) => {
    if (typeof command !== 'string' || !command.trim()) return []
    return {
      command,
      ...(typeof matcher === 'string' && trimmedText(matcher) && { matcher }),
      ...(typeof timeoutMs === 'number' &&
        timeoutMs >= 1 && { timeoutMs: Math.min(MAX_TIMEOUT_MS, Math.floor(timeoutMs)) }),
    }
  })
}
