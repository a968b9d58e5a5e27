import { realpath } from 'node:fs/promises'
import { dirname, isAbsolute, normalize, relative, resolve, sep } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import { auditAppend, sendSecurityEvent } from '../log/audit.ts'
import { realLocation } from './realLocation.ts'
import { confineActive, ensureAppDataRoot, isInside, isInsideAnyRoot, rootFolders } from './roots.ts'

const WRITE_PROTECT_DIRS = new Set(['.git', 'node_modules'])
const WINDOWS_DEVICE = /(?:^|[\\/])(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.[^\\/]*)?(?:[\\/]|$)/i
const REFUSAL =
  /_OUTSIDE_WORKSPACE$|_TRAVERSAL$|_UNC_NOT_ALLOWED$|_DEVICE_PATH$|_PROTECTED_DIR$|^REFUSING_TO_DELETE_ROOT$/

export type WriteOp = 'write' | 'createFile' | 'mkdir' | 'delete' | 'rename'

/** Checks a path by its text alone and returns it normalised. A refusal is a code that begins with the label. */
export function assertSafePath(path: unknown, label = 'path'): string {
  const file = assertAbs(path, label)
  if (file.includes('\0')) throw refusal(label, 'INVALID')
  if (/^[\\/]{2}/.test(file)) throw refusal(label, 'UNC_NOT_ALLOWED')
  if (process.platform === 'win32' && WINDOWS_DEVICE.test(file)) throw refusal(label, 'DEVICE_PATH')
  const normal = normalize(file)
  if (climbs(normal)) throw refusal(label, 'TRAVERSAL')
  if (confineActive()) {
    if (climbs(file)) throw refusal(label, 'TRAVERSAL')
    if (!isInsideAnyRoot(normal)) throw refusal(label, 'OUTSIDE_WORKSPACE')
  }
  return normal
}

export function assertAbs(path: unknown, label: string): string {
  if (typeof path !== 'string' || !path.trim()) throw refusal(label, 'REQUIRED')
  if (!isAbsolute(path)) throw refusal(label, 'MUST_BE_ABSOLUTE')
  return path
}

/**
 * Checks the folder that a listing or a search starts from, its real location too. What is returned keeps the name that the
 * page knows the folder by, so that the paths below it match those of open files.
 */
export async function assertSafeExistingRoot(path: unknown, label = 'path'): Promise<string> {
  const folder = assertSafePath(path, label)
  if (!confineActive()) return folder
  // A folder that is not there fails in the caller's own look-up.
  const real = await realpath(folder).catch(() => null)
  if (real !== null && !isInsideAnyRoot(real)) throw refusal(label, 'OUTSIDE_WORKSPACE')
  return folder
}

/**
 * Checks a path that is to be written, where links lead too. `checkTarget: false` is for deleting and moving,
 * which touch a link itself and not what it points to.
 */
export async function assertSafeWritePath(
  path: unknown,
  label = 'path',
  { checkTarget = true }: { checkTarget?: boolean } = {},
): Promise<string> {
  const file = assertSafePath(path, label)
  if (!confineActive()) return file
  if (isProtectedPath(file)) throw refusal(label, 'PROTECTED_DIR')

  const entry = resolve(file)
  const location = await realLocation(checkTarget ? entry : dirname(entry))
  if (location) {
    if (!isInsideAnyRoot(location.existing)) throw refusal(label, 'OUTSIDE_WORKSPACE')
    if (isProtectedPath(location.path)) throw refusal(label, 'PROTECTED_DIR')
  }
  return file
}

/** Runs an operation that changes files. What the guards refuse in it is recorded and shown to the page. */
export async function guardWriteOp<T>(op: WriteOp, target: string, action: () => Promise<T>): Promise<T> {
  ensureAppDataRoot()
  try {
    return await action()
  } catch (failure) {
    const error = messageOf(failure)
    if (REFUSAL.test(error)) {
      auditAppend('fs_block', { op, path: String(target).slice(0, 300), error })
      sendSecurityEvent(PUSHES.onFsBlock, { op, path: target, error })
    }
    throw failure
  }
}

function isProtectedPath(file: string): boolean {
  if (process.env.VAROVA_ALLOW_PROTECTED_WRITES === '1') return false
  const ignoresCase = process.platform === 'win32' || process.platform === 'darwin'
  return rootFolders()
    .filter((folder) => isInside(folder, file))
    .some((folder) =>
      relative(folder, file)
        .split(sep)
        .some((name) => WRITE_PROTECT_DIRS.has(ignoresCase ? name.toLowerCase() : name)),
    )
}

const climbs = (path: string): boolean => path.split(/[\\/]+/).includes('..')

const refusal = (label: string, code: string): Error => new Error(`${label.toUpperCase()}_${code}`)
