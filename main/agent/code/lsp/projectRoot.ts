import { existsSync, readdirSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

const MAX_FOLDERS = 40

/** The folder of the project that a file belongs to, by what stands there; the fallback when nothing does. */
export const detectRoot = (file: string, fallback: string, markers: readonly string[]): string =>
  folderAbove(file, markers) ?? resolve(fallback)

/** The nearest folder above a file that holds one of these names. "*.sln" is any name that ends so. */
export function folderAbove(file: string, markers: readonly string[]): string | null {
  let folder = dirname(resolve(file))
  for (let visited = 0; visited < MAX_FOLDERS; visited++) {
    if (markers.some((marker) => holds(folder, marker))) return folder
    const parent = dirname(folder)
    if (parent === folder) return null
    folder = parent
  }
  return null
}

function holds(folder: string, marker: string): boolean {
  if (!marker.startsWith('*.')) return existsSync(join(folder, marker))
  const ending = marker.slice(1).toLowerCase()
  try {
    return readdirSync(folder).some((name) => name.toLowerCase().endsWith(ending))
  } catch {
    return false
  }
}
