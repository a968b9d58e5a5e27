import { collectFiles, type Walk } from '../../../../services/files/search/walk.ts'
import type { ToolContext } from '../../../toolkit/context.ts'
import { isInsideWorkspace } from '../../../toolkit/paths.ts'

const MAX_FILES = 20_000
/** Few files may fit in a folder that has millions. */
const MAX_WALK_MS = 10_000

/** The files below a folder that a search asks for. Links count like files and folders of their own. */
export function filesBelow(root: string, wants: (path: string) => boolean, ctx: ToolContext): Promise<Walk> {
  return collectFiles(root, {
    maxFiles: MAX_FILES,
    wants,
    linksWithin: isInsideWorkspace(root, ctx) ? ctx.workspace : undefined,
    signal: AbortSignal.any([ctx.signal, AbortSignal.timeout(MAX_WALK_MS)]),
  })
}

interface Coverage extends Pick<Walk, 'links' | 'isComplete'> {
  /** Files that were too large to be searched. */
  large?: readonly string[]
}

/** What stands behind an answer that does not speak for all files: "No matches" alone would be untrue then. */
export function coverageNotes({ isComplete, large = [], links }: Coverage): string[] {
  return [
    ...(isComplete ? [] : ['… [not all files could be searched — narrow the path or simplify the pattern]']),
    ...named('not searched, larger than 2 MB', large),
    ...named('links that lead elsewhere, not followed', links),
  ]
}

const MAX_NAMED = 5

function named(what: string, paths: readonly string[]): string[] {
  if (paths.length === 0) return []
  const more = paths.length - MAX_NAMED
  return [`… [${what}: ${paths.slice(0, MAX_NAMED).join(', ')}${more > 0 ? ` and ${more} more` : ''}]`]
}
