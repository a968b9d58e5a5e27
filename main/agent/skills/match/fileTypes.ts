import { opendir } from 'node:fs/promises'
import { join } from 'node:path'
import { SKILL_EXT_CONCEPTS, UNSCANNED_FOLDERS } from './tables.ts'
import { tokenForm } from './words.ts'

const MATCH_SCAN_MAX_ENTRIES = 1200
const MATCH_SCAN_MAX_DEPTH = 2

/** What the names of files say about the work that is done with them. */
export const fileTypeTokens = (names: Iterable<string>): string[] => {
  const extensions = new Set(
    [...names].flatMap((name) => /\.[a-z0-9]{1,8}$/i.exec(name)?.[0].toLowerCase() ?? []),
  )
  const tokens = [...extensions].flatMap((extension) => [
    extension,
    extension.slice(1),
    ...(SKILL_EXT_CONCEPTS.get(extension) ?? []).map(tokenForm),
  ])
  return [...new Set(tokens)]
}

export const isExtensionToken = (token: string): boolean => /^\.[a-z0-9]+$/.test(token)

/** The same for a workspace, of which only the upper folders are looked at. */
export async function collectWorkspaceFileTypeTokens(workspace: string): Promise<string[]> {
  const names = new Set<string>()
  const queue = workspace ? [{ path: workspace, depth: 0 }] : []
  let left = MATCH_SCAN_MAX_ENTRIES
  for (const { path, depth } of queue) {
    try {
      for await (const entry of await opendir(path)) {
        if (entry.isFile()) names.add(entry.name)
        const isScanned = !entry.name.startsWith('.') && !UNSCANNED_FOLDERS.has(entry.name)
        if (entry.isDirectory() && isScanned && depth < MATCH_SCAN_MAX_DEPTH)
          queue.push({ path: join(path, entry.name), depth: depth + 1 })
        if (--left === 0) return fileTypeTokens(names)
      }
    } catch {
      // A folder that can't be read says nothing.
    }
  }
  return fileTypeTokens(names)
}
