import { messageOf } from '../../../shared/base/messageOf.ts'
import { errorCode } from '../../services/files/errorCode.ts'
import { fail, type ToolOutcome } from './context.ts'

/** The failure of a tool in the one form a model learns to read: what happened, and what to do. */
export function coreFail(tool: string, what: string, fix: string, extra = ''): ToolOutcome {
  // Either may be a sentence already.
  const [said, help] = [what, fix].map((text) => text.replace(/\.$/, ''))
  return fail(`${tool}: ${said}. Fix: ${help}.${extra === '' ? '' : `\n${extra}`}`)
}

/** For a tool whose program is missing. `install` is the exact command. */
export const notInstalled = (tool: string, program: string, install: string): ToolOutcome =>
  fail(`${tool}: ${program} is not installed — ${install}, then retry. Nothing was run.`)

/** The first line of an error's message, without its class name. */
export function errLine(error: unknown): string {
  const [line = ''] = messageOf(error).split(/\r?\n/, 1)
  return line
    .trim()
    .replace(/^(?:Error|TypeError|RangeError):\s*/, '')
    .slice(0, 240)
}

/** What a file-system error means and what helps, for `coreFail`. */
export function fsFault(
  error: unknown,
  path: string,
  verb: 'list' | 'read' | 'write' | 'search',
): { what: string; fix: string } {
  const code = errorCode(error)
  const [what, fix] = FS_FAULTS[code]?.(path, verb, code) ?? [
    `cannot ${verb} ${path}${code ? ` (${code})` : ''}: ${errLine(error)}`,
    'verify the exact path with list_dir / glob_files and check permissions, then retry',
  ]
  return { what, fix }
}

type Fault = (path: string, verb: string, code: string) => [what: string, fix: string]

const forbidden: Fault = (path, verb, code) => [
  `permission denied while trying to ${verb} ${path} (${code})`,
  'check the file/folder permissions (or run with elevated rights) and retry',
]
const locked: Fault = (path, _verb, code) => [
  `file is locked by another process: ${path} (${code})`,
  'close the other program (or editor) holding the file and retry',
]
const tooManyOpen: Fault = (path, verb, code) => [
  `too many open files while trying to ${verb} ${path} (${code})`,
  'retry after other operations finish',
]

const full: Fault = (path, verb, code) => [
  `disk is full — cannot ${verb} ${path} (${code})`,
  'free disk space then retry',
]

const FS_FAULTS: Record<string, Fault> = {
  ENOENT: (path) => [
    `path does not exist: ${path} (ENOENT)`,
    'check the exact name with list_dir or glob_files, create the file if it is meant to exist, then retry',
  ],
  EISDIR: (path) => [
    `path is a directory, not a file: ${path} (EISDIR)`,
    'pass a FILE path; use list_dir to see the directory contents',
  ],
  ENOTDIR: (path) => [
    `a path component is not a directory: ${path} (ENOTDIR)`,
    'check every path segment with list_dir and correct the typo',
  ],
  EACCES: forbidden,
  EPERM: forbidden,
  ENOSPC: full,
  EDQUOT: full,
  EFBIG: (path, verb) => [
    `file is too large — cannot ${verb} ${path} as a whole (EFBIG)`,
    'work on it with a command, such as grep, sed or split',
  ],
  EROFS: (path) => [
    `read-only filesystem: ${path} (EROFS)`,
    'choose a writable path inside the workspace then retry',
  ],
  EBUSY: locked,
  ETXTBSY: locked,
  EMFILE: tooManyOpen,
  ENFILE: tooManyOpen,
}

/** Runs a tool that reads a file, so that a missing one is answered with what to do. */
export async function pathAssisted(tool: string, pending: Promise<ToolOutcome>): Promise<ToolOutcome> {
  const fix =
    '\nFix: check the exact path (relative paths resolve against the workspace) and create the file if it does not exist, then retry.'
  try {
    const outcome = await pending
    const unexplained = /enoent|no such file|not found/i.test(outcome.output) && !/fix:/i.test(outcome.output)
    return !outcome.ok && unexplained ? fail(outcome.output + fix) : outcome
  } catch (error) {
    return fail(`${tool} failed: ${messageOf(error)}${fix}`)
  }
}

/** Runs a tool that asks a language server, so that every failure is answered with what to do. */
export async function lspAssisted(tool: string, pending: Promise<ToolOutcome>): Promise<ToolOutcome> {
  try {
    const outcome = await pending
    return outcome.ok ? outcome : fail(outcome.output + lspFixHint(outcome.output))
  } catch (error) {
    const message = messageOf(error)
    return fail(`${tool} failed: ${message}${lspFixHint(message)}`)
  }
}

function lspFixHint(failure: string): string {
  if (/enoent|no such file|outside the workspace|access\s.*denied/i.test(failure))
    return '\nFix: check the path (relative paths resolve against the workspace); create the file or use glob_files / list_dir to find its exact name.'
  if (
    /unavailable|install|not started|not configured|no real language server|timed out|exited/i.test(failure)
  )
    return '\nFix: install the matching language server (lsp_languages shows the exact command), or use find_refs / symbol_outline / code_search which need no server.'
  return '\nFix: verify the path and 1-based line/character, then retry; lsp_languages lists supported languages.'
}
