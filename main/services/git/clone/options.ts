import { stat } from 'node:fs/promises'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'

export type CloneError =
  | 'bad_url'
  | 'bad_branch'
  | 'bad_name'
  | 'dest_not_absolute'
  | 'exists'
  | 'cancelled'
  | 'timeout'
  | 'clone_failed'

/** Why there is no clone: a code for the page to translate, and a sentence for the log. */
export interface CloneFault {
  error: CloneError
  detail: string
  projectPath?: string
}

/** What is asked for, safe to hand to git. An empty branch means the repository's own. */
export interface ClonePlan {
  url: string
  branch: string
  parent: string
  name: string
  /** The new folder. */
  path: string
}

/** Looks through what the page has sent. What it finds first is what it tells. */
export async function planClone(options: unknown, signal?: AbortSignal): Promise<ClonePlan | CloneFault> {
  if (!isRecord(options))
    return fault('bad_url', 'No clone options were provided. Enter a repository URL and retry.')
  if (signal?.aborted) return fault('cancelled', 'Clone cancelled before it started.')

  const url = trimmedText(options.url).replace(/\/+$/, '')
  if (CONTROL.test(url) || !ADDRESSES.some((shape) => shape.test(url)))
    return fault(
      'bad_url',
      'Enter an https://, ssh:// or git@host:owner/repo.git URL (no spaces or control characters).',
    )
  const branch = trimmedText(options.branch)
  if (branch && (!/^(?!-)[\w./-]+$/.test(branch) || branch.split('/').includes('..')))
    return fault(
      'bad_branch',
      'Invalid branch name. Use letters, digits, dots, dashes or slashes, with no leading dash.',
    )
  const name = trimmedText(options.name) || nameIn(url)
  if (/[\\/]|^-|^\.\.?$/.test(name) || CONTROL.test(name))
    return fault(
      'bad_name',
      'Invalid destination folder name. Use a single folder name with no path separators or leading dash.',
    )

  const given = trimmedText(options.destDir)
  if (!isAbsolute(given) || CONTROL.test(given))
    return fault('dest_not_absolute', 'The destination parent folder must be an absolute path.')
  const parent = resolve(given)
  const found = await stat(parent).catch(() => null)
  if (!found)
    return fault(
      'clone_failed',
      `The destination parent folder does not exist: ${parent}. Create it and retry.`,
    )
  if (!found.isDirectory()) return fault('clone_failed', `The destination parent is not a folder: ${parent}.`)
  const path = join(parent, name)
  if (dirname(path) !== parent)
    return fault('bad_name', 'The destination folder name must stay inside the chosen parent folder.')
  return { url, branch, parent, name, path }
}

const CONTROL = /\p{Cc}/u

/** No other kind: git would run a program for some of them, and read the user's own files for others. */
const ADDRESSES = [/^(?:https?|ssh):\/\/[^\s<>"'\\]+$/i, /^git@[\w.-]+:[\w./~-]+$/i]

/** What git would call the folder. */
const nameIn = (url: string): string =>
  url
    .replace(/[?#].*$/, '')
    .split(/[/:]/)
    .at(-1)
    ?.replace(/\.git$/, '') || 'cloned-repo'

const fault = (error: CloneError, detail: string): CloneFault => ({ error, detail })
