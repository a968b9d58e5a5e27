import { pathRelativeTo } from '../../lib/paths.ts'

/** The folders between the workspace and a file, each by its whole path. None for a file that lies elsewhere. */
export function foldersBetween(path: string, workspace: string): string[] {
  const below = pathRelativeTo(path, workspace)
  if (below === path) return []
  const start = path.length - below.length
  return [...below.matchAll(/[/\\]+/g)].map(({ index }) => path.slice(0, start + index))
}
