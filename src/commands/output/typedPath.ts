import { joinWorkspacePath } from '../../lib/paths.ts'

/** A path with blanks in it may have been typed in quotation marks. */
export const unquoted = (typed: string): string => typed.trim().replace(/^["']/, '').replace(/["']$/, '')

/** The file that was typed, as a path in this folder; nothing for one that lies elsewhere. */
export function typedPath(folder: string, typed: string): string | undefined {
  const path = unquoted(typed)
  const root = resolved(folder)
  const whole = resolved(/^(?:[/\\]|[a-z]:[/\\])/i.test(path) ? path : `${folder}/${path}`)
  const isInside = whole.toLowerCase().startsWith(`${root.toLowerCase()}/`)
  return path && isInside ? joinWorkspacePath(folder, whole.slice(root.length + 1)) : undefined
}

/** Written with "/", and without "." and "..". */
function resolved(path: string): string {
  const parts: string[] = []
  for (const part of path.split(/[/\\]/)) {
    if (part === '..') parts.pop()
    else if (part && part !== '.') parts.push(part)
  }
  return parts.join('/')
}
