/*
 * Reads a manifest from a path the user picked, provided it lies in one of a few folders.
 * jailPluginFile judges the spelling of the path first, then where it points, then where it really
 * lies once links are followed. It returns that real path, and readPickedFile reads this one
 * instead of the path given.
 */
import { readFile, realpath, stat } from 'node:fs/promises'
import { extname, resolve } from 'node:path'
import { platform } from '../../platform/index.ts'
import { isInside } from '../../services/files/roots.ts'
import { MAX_PLUGIN_BYTES } from './manifest.ts'
import { pluginsRoot } from './store.ts'

const TOO_LARGE = 'PLUGIN_TOO_LARGE: manifest exceeds 2MB'
const MISSING = 'PLUGIN_NOT_FOUND: manifest file does not exist'

/** The text of a manifest that the user has picked. */
export async function readPickedFile(path: unknown): Promise<string> {
  const real = await jailPluginFile(path)
  const bytes = await readFile(real).catch(() =>
    refuse('PLUGIN_READ_FAILED: could not read the manifest file'),
  )
  // The size was checked before reading, but the file may have grown since.
  return bytes.length > MAX_PLUGIN_BYTES ? refuse(TOO_LARGE) : bytes.toString()
}

/** Where a picked manifest really lies, when that is a place that manifests may come from. */
async function jailPluginFile(path: unknown): Promise<string> {
  const picked = typeof path === 'string' ? path.trim() : ''
  if (!picked) refuse('PLUGIN_PATH_INVALID: choose a plugin .json manifest file')
  if (picked.includes('\0')) refuse('PLUGIN_PATH_INVALID: NUL byte in path')
  if (/^[\\/]{2}/.test(picked)) refuse('PLUGIN_PATH_BLOCKED: UNC/network and device paths are not allowed')
  // Must come before `resolve`, which folds `..` away and leaves nothing to find.
  if (picked.split(/[\\/]+/).includes('..')) refuse('PLUGIN_PATH_BLOCKED: .. traversal is not allowed')
  if (extname(picked).toLowerCase() !== '.json')
    refuse('PLUGIN_PATH_INVALID: plugin manifest must be a .json file')

  const place = resolve(picked)
  const roots = allowedRoots()
  // Done before the disk is touched, so a path outside is refused the same way whether or not the
  // file exists.
  if (!roots.some((root) => isInside(root, place)))
    refuse('PLUGIN_PATH_BLOCKED: file is outside the allowed folders (home, temp, workspace, app data)')
  const real = await realpath(place).catch(() => refuse(MISSING))
  // On some systems the temporary folder is a link itself.
  const realRoots = await Promise.all(roots.map((root) => realpath(root).catch(() => root)))
  // Real path against real roots: comparing with the unresolved ones would refuse good files
  // wherever a root is itself a link.
  if (!realRoots.some((root) => isInside(root, real)))
    refuse('PLUGIN_PATH_BLOCKED: symlink points outside the allowed folders')

  const found = await stat(real).catch(() => refuse(MISSING))
  // A folder named `x.json` passes all the checks above and is stopped here.
  if (!found.isFile()) refuse('PLUGIN_PATH_INVALID: manifest must be a regular file')
  return found.size > MAX_PLUGIN_BYTES ? refuse(TOO_LARGE) : real
}

function allowedRoots(): string[] {
  const { home, temp, userData } = platform().paths
  return [pluginsRoot(), home(), temp(), process.cwd(), userData()].map((root) => resolve(root))
}

/**
 * Returning `never` lets it stand in a catch or a conditional without widening the type of the
 * result.
 */
function refuse(fault: string): never {
  throw new Error(fault)
}
