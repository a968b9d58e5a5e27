import { statSync } from 'node:fs'

const MAX_AGE_MS = 30_000
const MAX_WORKSPACES = 8

/**
 * Keeps what was read from the files of a workspace. It is built again when their signature changes, and every half
 * minute for an edit that leaves size and time as they were.
 */
export function cachedByWorkspace<T>(
  signatureOf: (workspace: string) => string,
  build: (workspace: string) => T,
): (workspace: string) => T {
  const entries = new Map<string, { at: number; signature: string; value: T }>()
  return (workspace) => {
    const signature = signatureOf(workspace)
    const known = entries.get(workspace)
    if (known?.signature === signature && Date.now() - known.at < MAX_AGE_MS) return known.value
    const value = build(workspace)
    if (!known && entries.size === MAX_WORKSPACES) entries.clear()
    entries.set(workspace, { at: Date.now(), signature, value })
    return value
  }
}

/** Changes whenever the file is written, appears or goes. */
export function fileStamp(path: string): string {
  try {
    const { mtimeMs, size } = statSync(path)
    return `${path}:${mtimeMs}:${size}`
  } catch {
    return ''
  }
}
