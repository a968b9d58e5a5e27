import { type Dirent, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const MAX_FILES = 8000

export interface WalkedFile {
  /** Below the folder, with "/" on every system. */
  path: string
  mtimeMs: number
  size: number
}

export interface Walk {
  files: WalkedFile[]
  /** Folders that could not be read. */
  errors: number
  /** There are more files than we look at, or the time is up. */
  isPartial: boolean
}

export interface WalkRules {
  enters(folder: string): boolean
  takes(name: string): boolean
  maxBytes: number
  deadline?: number
}

/** The files below a folder, the upper ones first. Links are not followed. */
export function walk(
  root: string,
  { enters, takes, maxBytes, deadline = Number.POSITIVE_INFINITY }: WalkRules,
): Walk {
  const found: Walk = { files: [], errors: 0, isPartial: false }
  const folders = ['']
  // It grows while we go through it.
  for (const folder of folders) {
    for (const entry of entriesOf(join(root, folder), found)) {
      if (found.files.length >= MAX_FILES || Date.now() > deadline) return { ...found, isPartial: true }
      const path = folder + entry.name
      if (entry.isDirectory() && enters(entry.name)) folders.push(`${path}/`)
      if (!entry.isFile() || !takes(entry.name)) continue
      const stat = statSync(join(root, path), { throwIfNoEntry: false })
      if (stat && stat.size <= maxBytes) found.files.push({ path, mtimeMs: stat.mtimeMs, size: stat.size })
    }
  }
  return found
}

function entriesOf(folder: string, found: Walk): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    found.errors += 1
    return []
  }
}
