import { lstatSync, readdirSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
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

/** The absolute path a model means; empty for none. It may lie anywhere: reading is allowed everywhere. */
export function resolveInWorkspace(raw: unknown, ctx: Workspace): string {
  const text = asString(raw)
  return text.trim() === '' ? '' : asOnDisk(resolve(ctx.workspace, expandTilde(text)))
}

/** Whether the path lies in the workspace by its text. Links are not followed. */
export function isInsideWorkspace(path: string, ctx: Workspace): boolean {
  return isInside(ctx.workspace, path)
}

/** Where the workspace lies when every link on the way is followed. */
export function realWorkspace(ctx: Workspace): Promise<string> {
  return realpath(ctx.workspace).catch(() => resolve(ctx.workspace))
}

/** Puts the home folder in place of a leading `~`. Marks that were copied along before a path don't hide where it begins. */
export function expandTilde(text: string): string {
  const path = text.replace(MARKS_IN_FRONT, '')
  if (path === '~') return homedir()
  if (/^~[/\\]/.test(path)) return join(homedir(), path.slice(2))
  return isAbsolute(path) ? path : text
}

/** Explains how a relative path was read. Put behind failure texts; empty for an absolute path. */
export function pathResolveNote(raw: unknown, resolved: string, ctx: Workspace): string {
  const text = asString(raw).trim()
  if (text === '' || isAbsolute(expandTilde(text))) return ''
  return `\nPath resolution: "${text}" is relative — resolved against workspace "${ctx.workspace}" to "${resolved}".`
}

/**
 * The path as the names on disk are written. Models lose marks that nobody sees, bring others along that no file has,
 * and write letters with accents in their own way. Only a name that is not there as it was given is taken for another.
 */
export function asOnDisk(path: string): string {
  const folder = dirname(path)
  if (folder === path || isThere(path)) return path
  const parent = asOnDisk(folder)
  const name = basename(path)
  const names = namesIn(parent)
  if (names.includes(name)) return join(parent, name)
  const plain = plainName(name)
  return join(parent, names.find((other) => plainName(other) === plain) ?? newName(name))
}

function isThere(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined
  } catch {
    // What may not be looked at is left as it was given.
    return true
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

const MARKS_IN_FRONT = /^[\s\u200B-\u200F\u202A-\u202E\u2066-\u2069]+/
/** Joiners are a part of Persian words and of many emoji; the other marks come along when a text is copied. */
const JOINERS = /[\u200C\u200D]/g
const COPIED_MARKS = /[\u200B\u200E\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/g

const newName = (name: string): string => name.replace(COPIED_MARKS, '').normalize('NFC').trim() || name
const plainName = (name: string): string => newName(name).replace(JOINERS, '')
