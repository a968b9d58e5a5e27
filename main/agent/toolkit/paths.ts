import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { realLocation } from '../../services/files/realLocation.ts'
import { isInside } from '../../services/files/roots.ts'
import { asString } from './args.ts'
import type { ToolContext } from './context.ts'

type Workspace = Pick<ToolContext, 'workspace'>

/** Thrown by `writeTarget`. The dispatcher turns it into an answer that says what to do. */
export class PathEscapesWorkspace extends Error {
  override readonly name = 'PathEscapesWorkspace'
  constructor(path: string) {
    super(
      `PathEscapesWorkspace: ${path} resolves outside the workspace. ` +
        'Write tools only accept paths inside the workspace unless fullAccess mode is enabled.',
    )
  }
}

/**
 * The absolute path of a file that a tool is about to write; the empty text when none was given.
 * Call it before anything else, so that an escaping path fails before the user is asked.
 */
export async function writeTarget(raw: unknown, ctx: Workspace & Pick<ToolContext, 'fullAccess'>) {
  const path = resolveInWorkspace(raw, ctx)
  if (path === '' || ctx.fullAccess) return path
  if (!isInsideWorkspace(path, ctx)) throw new PathEscapesWorkspace(path)
  const real = await realLocation(path)
  if (real && !isInside(await realWorkspace(ctx), real.path))
    throw new PathEscapesWorkspace(`${path} → resolves (symlink) to ${real.path}, outside the workspace`)
  return path
}

/** The absolute path a model means. It may lie anywhere: reading is allowed everywhere. */
export function resolveInWorkspace(raw: unknown, ctx: Workspace): string {
  if (asString(raw) === '') return ''
  return resolve(ctx.workspace, expandTilde(asString(raw))).normalize('NFC')
}

/** Whether the path lies in the workspace by its text. Links are not followed. */
export function isInsideWorkspace(path: string, ctx: Workspace): boolean {
  return isInside(ctx.workspace, path)
}

/** Where the workspace lies when every link on the way is followed. */
export function realWorkspace(ctx: Workspace): Promise<string> {
  return realpath(ctx.workspace).catch(() => resolve(ctx.workspace))
}

/** Cleans the text and puts the home folder in place of a leading `~`. */
export function expandTilde(text: string): string {
  const path = normalizeFsPath(text)
  if (path === '~') return homedir()
  return /^~[/\\]/.test(path) ? join(homedir(), path.slice(2)) : path
}

/** Explains how a relative path was read. Put behind failure texts; empty for an absolute path. */
export function pathResolveNote(raw: unknown, resolved: string, ctx: Workspace): string {
  const text = normalizeFsPath(asString(raw)).trim()
  if (text === '' || isAbsolute(expandTilde(text))) return ''
  return `\nPath resolution: "${text}" is relative — resolved against workspace "${ctx.workspace}" to "${resolved}".`
}

/** Models copy names out of rendered text, with marks that nobody sees and no file has. */
const INVISIBLE = /[\u200B-\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/g

function normalizeFsPath(text: string): string {
  return text.replace(INVISIBLE, '').normalize('NFC')
}
