import { opendir, stat } from 'node:fs/promises'
import { join } from 'node:path'

const EXPORT_ZIP_MAX_FILES = 20_000
const EXPORT_ZIP_MAX_BYTES = 512 * 1024 * 1024
const ARCHIVE_WALK_MAX_DEPTH = 24

export interface ExportFile {
  /** Its path in the folder, with slashes on every system. */
  name: string
  path: string
}

/**
 * What an archive of a folder holds: its files, but no links, and not the archive itself. `stopped` says why some are
 * missing.
 */
export async function filesToExport(
  folder: string,
  archive: string,
  { maxFiles = EXPORT_ZIP_MAX_FILES, maxBytes = EXPORT_ZIP_MAX_BYTES } = {},
): Promise<{ files: ExportFile[]; stopped: string | null }> {
  const files: ExportFile[] = []
  let bytes = 0

  async function walk(place: string, prefix: string, depth: number): Promise<string | null> {
    if (depth > ARCHIVE_WALK_MAX_DEPTH) return null
    const entries = await opendir(place).catch(() => [])
    for await (const entry of entries) {
      const path = join(place, entry.name)
      if (path === archive) continue
      if (files.length >= maxFiles) return 'file cap reached'
      const name = prefix + entry.name
      if (entry.isDirectory()) {
        const stopped = await walk(path, `${name}/`, depth + 1)
        if (stopped) return stopped
      } else if (entry.isFile()) {
        const size = (await stat(path).catch(() => null))?.size
        if (size === undefined) continue
        bytes += size
        if (bytes > maxBytes) return 'size cap reached'
        files.push({ name, path })
      }
    }
    return null
  }
  const stopped = await walk(folder, '', 0)
  return { files, stopped }
}
