import { pathRelativeTo } from '../../lib/paths.ts'

const KEPT = 24
const SHOWN = 5

/** Files that were open since the window came up, in the order of their first opening. */
let recent: readonly string[] = []

export function noteOpen(paths: readonly string[]): void {
  recent = withOpen(recent, paths)
}

export const recentIn = (workspace: string): string[] => latestIn(recent, workspace)

export const withOpen = (known: readonly string[], open: readonly string[]): string[] =>
  [...new Set([...known, ...open])].slice(-KEPT)

/** The last ones below the folder, the newest first. */
export const latestIn = (paths: readonly string[], workspace: string): string[] =>
  paths
    .filter((path) => pathRelativeTo(path, workspace) !== path)
    .slice(-SHOWN)
    .reverse()
