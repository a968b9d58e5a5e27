// Paths arrive as the operating system writes them, so both separators count unless a name says otherwise.

/** The last segment that is not empty; the path itself when there is none. */
export const leafName = (path: string): string => path.split(/[/\\]/).filter(Boolean).at(-1) ?? path

/** The folder, written with "/"; empty for a bare name. */
export const parentPath = (path: string): string => path.split(/[/\\]/).slice(0, -1).join('/')

export const joinWorkspacePath = (folder: string, ...parts: string[]): string =>
  [folder.replace(/[/\\]+$/, ''), ...parts].join('/')

/** A path that the user has typed: "~" at its beginning is the home folder. */
export const fromHome = (path: string, home: string): string =>
  path.trim().replace(/^~(?=$|[/\\])/, () => home)

/** The folders that a path lies in, the nearest first. A path that begins nowhere lies in none. */
export function foldersAbove(path: string): string[] {
  const [root] = path.match(/^([a-z]:)?[/\\]+/i) ?? []
  if (!root) return []
  const names = path
    .slice(root.length)
    .split(/[/\\]+/)
    .filter(Boolean)
  return names.map((_, at) => root + names.slice(0, at).join('/')).reverse()
}

/** The path below the root; the path itself when it is not below it. */
export function pathRelativeTo(path: string, root: string): string {
  const rest = path.slice(root.length)
  const isBelow = root !== '' && path.startsWith(root) && (/[/\\]$/.test(root) || /^[/\\]/.test(rest))
  return (isBelow && rest.replace(/^[/\\]+/, '')) || path
}

/** The path after a folder or file was renamed; nothing when it lies elsewhere. */
export function moved(path: string, from: string, to: string): string | undefined {
  const rest = path.slice(from.length)
  return path.startsWith(from) && /^([/\\]|$)/.test(rest) ? to + rest : undefined
}
