/*
 * Finds a language server's program, prepares the environment that it runs in, and words the
 * message for when it cannot answer. Search and environment share one list, the absolute folders
 * of PATH outside the workspace, so what a server starts by name is sought where the server itself
 * was. PATH is read anew on each call.
 */
import { accessSync, constants, realpathSync } from 'node:fs'
import { delimiter, isAbsolute } from 'node:path'
import { isInside } from '../../../services/files/roots.ts'
import { findOnPath } from '../../../services/shell/programPath.ts'
import { sanitizeSpawnEnv } from '../../../services/shell/spawnEnv.ts'
import { heuristicSentence, type ServerSpec } from './servers.ts'

/** No server can answer for a file. Nothing else lets a tool answer from the symbols. */
export class LspUnavailableError extends Error {
  override readonly name = 'LspUnavailableError'
}

/** Where a server's program stands; null when it isn't installed. What the workspace brings doesn't count. */
export function serverProgram(command: string, workspace: string): string | null {
  // On Windows each ending is tried behind the command; elsewhere the single empty one leaves it
  // as it is.
  const endings =
    process.platform === 'win32' ? (process.env.PATHEXT ?? '.COM;.EXE;.BAT;.CMD').split(';') : ['']
  for (const folder of searchPath(workspace)) {
    const program = findOnPath(command, folder, endings)
    // A hit that cannot be used does not end the search; later folders still get their turn.
    if (program && isUsable(program, workspace)) return program
  }
  return null
}

/** What servers run with: neither our secrets, nor programs that the workspace brings. */
export function serverEnv(workspace: string): NodeJS.ProcessEnv {
  const env = sanitizeSpawnEnv({ NoDefaultCurrentDirectoryInExePath: '1' })
  // Windows may spell it `Path`. A second key beside that one would leave the unfiltered list in
  // place.
  const name = Object.keys(env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH'
  return { ...env, [name]: searchPath(workspace).join(delimiter) }
}

/**
 * Relative and empty entries depend on the current folder, so they are dropped too.
 */
const searchPath = (workspace: string): string[] =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter((folder) => isAbsolute(folder) && !isInside(workspace, folder))

function isUsable(program: string, workspace: string): boolean {
  try {
    accessSync(program, constants.X_OK)
    // Both paths are resolved, so a link from outside into the workspace is refused. A broken link
    // throws and counts as unusable.
    return !isInside(realpathSync(workspace), realpathSync(program))
  } catch {
    return false
  }
}

export type FailureKind = 'not-installed' | 'crashed'

const NOT_INSTALLED =
  /ENOENT|EACCES|EPERM|is not recognized|command not found|binary not found|not on PATH|no such file or directory|not found in PATH/i

/**
 * Judged by the wording: "spawn x ENOENT" means not installed, "language server exited" means
 * crashed. A caller that knows better passes `kind` itself.
 */
const lspFailureKind = (cause: string): FailureKind =>
  NOT_INSTALLED.test(cause) ? 'not-installed' : 'crashed'

export function lspUnavailableMessage(
  { command, install, installHint, externalBinary, note }: ServerSpec,
  cause: string,
  kind = lspFailureKind(cause),
): string {
  // The parts are joined by spaces, so each must read as a sentence of its own.
  return [
    kind === 'not-installed'
      ? `server not installed: ${command} (${cause}).`
      : `language server ${command} exited before it could answer (${cause}) — the binary is present on PATH, so this is a server failure, not a missing tool.`,
    install
      ? `Install it: ${installHint}.`
      : `Manual/external install required — ${installHint}. This build will NOT auto-install it.`,
    ...(externalBinary ? [`It also needs an external binary that may be missing: ${externalBinary}`] : []),
    ...(note ? [`Note: ${note}`] : []),
    `Alternatively ${heuristicSentence()}`,
  ].join(' ')
}
