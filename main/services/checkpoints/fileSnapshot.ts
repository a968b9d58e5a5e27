import { copyFile, lstat, mkdir, readdir, readFile, realpath, unlink } from 'node:fs/promises'
import { dirname, isAbsolute, join, normalize, relative } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { isDiskFull } from '../files/errorCode.ts'
import { IGNORED_DIRS } from '../files/patterns/ignore.ts'
import { realLocation } from '../files/realLocation.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { isInside } from '../files/roots.ts'
import { logLine } from '../log/log.ts'
import { MAYBE_OWN_DIRS } from './coverage.ts'
import { checkpointsFolder } from './manifest.ts'

const MAX_FILES = 3000
const MAX_FILE_BYTES = 5 * 1024 * 1024
const MAX_TOTAL_BYTES = 200 * 1024 * 1024
const MAX_DEPTH = 14
/** Files copied at the same time. */
const COPIES = 16

interface Found {
  files: string[]
  /** What is too much for a copy. Of a folder that was not entered any more, only its own name. */
  leftOut: string[]
}

/** Copies the files of a workspace and returns their paths in it. Fails on a full disk: half a copy would not help. */
export async function copyFiles(workspace: string, copies: string): Promise<Found> {
  await mkdir(copies, { recursive: true })
  const { files, leftOut } = await filesIn(workspace)
  const copied = await copyNamed(workspace, copies, files)
  const done = new Set(copied)
  return { files: copied, leftOut: [...files.filter((file) => !done.has(file)), ...leftOut] }
}

/** Copies these files of a workspace, and returns those that could be copied. */
export async function copyNamed(
  workspace: string,
  copies: string,
  files: readonly string[],
): Promise<string[]> {
  // A file that vanished or cannot be read keeps no other from being copied.
  const failures = new Map<string, string>()
  await mapLimited(files, COPIES, async (file) => {
    try {
      await copy(join(workspace, file), join(copies, file))
    } catch (error) {
      if (isDiskFull(error)) throw error
      failures.set(file, messageOf(error))
    }
  })
  const [failure] = failures.values()
  if (failure !== undefined)
    logLine('warn', 'checkpoints', `${failures.size} file(s) not copied, the first because ${failure}`)
  return files.filter((file) => !failures.has(file))
}

async function copy(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true })
  await copyFile(source, target)
}

async function filesIn(workspace: string): Promise<Found> {
  const files: string[] = []
  const leftOut: string[] = []
  let bytes = 0
  const isFull = () => files.length >= MAX_FILES || bytes >= MAX_TOTAL_BYTES

  async function walk(folder: string, depth: number): Promise<void> {
    // In a workspace that holds our own data, a checkpoint would copy all earlier ones.
    if (folder === checkpointsFolder()) return
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      const path = join(folder, entry.name)
      const name = relative(workspace, path)
      if (entry.isDirectory() && !IGNORED_DIRS.has(entry.name)) {
        if (depth === MAX_DEPTH || isFull()) leftOut.push(name)
        else await walk(path, depth + 1)
      }
      if (entry.isDirectory() && MAYBE_OWN_DIRS.has(entry.name)) leftOut.push(name)
      if (!entry.isFile()) continue
      const size = isFull() ? Infinity : ((await lstat(path).catch(() => null))?.size ?? Infinity)
      const fits = size <= MAX_FILE_BYTES && bytes + size <= MAX_TOTAL_BYTES
      if (fits) bytes += size
      ;(fits ? files : leftOut).push(name)
    }
  }
  await walk(workspace, 0)
  return { files, leftOut }
}

/** Copies files back into their workspace. What the list names outside of it is skipped. */
export async function restoreFiles(
  workspace: string,
  copies: string,
  files: unknown,
): Promise<{ restored: number; skipped: number }> {
  const entries: unknown[] = Array.isArray(files) ? files : []
  const outcomes = await mapLimited(entries, COPIES, (entry) => restoreFile(workspace, copies, entry))
  const restored = outcomes.filter(Boolean).length
  return { restored, skipped: entries.length - restored }
}

async function restoreFile(workspace: string, copies: string, entry: unknown): Promise<boolean> {
  const path = safeRelEntry(entry)
  if (!path) return false
  const source = join(copies, path)
  const target = join(workspace, path)
  try {
    const kept = await lstat(source)
    if (!kept.isFile() || !(await leadsInto(workspace, dirname(target)))) return false
    // A link that has taken the file's place must go: the copy would end up where it points.
    if ((await lstat(target).catch(() => null))?.isSymbolicLink()) await unlink(target)
    await mkdir(dirname(target), { recursive: true })
    await replaceFile(target, await readFile(source), kept.mode)
    return true
  } catch {
    return false
  }
}

/** A path from a manifest, which may have been changed by hand; null unless it stays in its folder. */
function safeRelEntry(entry: unknown): string | null {
  if (typeof entry !== 'string' || !entry.trim() || entry.includes('\0')) return null
  if (isAbsolute(entry) || /^(?:[a-z]:|[\\/]{2})/i.test(entry)) return null
  if (entry.split(/[\\/]+/).includes('..')) return null
  const path = normalize(entry)
  return isAbsolute(path) || /^\.[\\/]?$/.test(path) ? null : path
}

/** Whether a folder, which may still be missing, really lies in the workspace: links may lead out of it. */
async function leadsInto(workspace: string, folder: string): Promise<boolean> {
  const location = await realLocation(folder)
  return location !== null && isInside(await realpath(workspace), location.path)
}
