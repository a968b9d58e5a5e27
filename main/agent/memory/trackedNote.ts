import { statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { dropOldest } from '../../services/dropOldest.ts'
import { folderText } from '../../services/files/folderFile.ts'
import { isTracked } from '../../services/git/tracked.ts'

const answers = new Map<string, { stamp: string; isTracked: boolean }>()

/**
 * Whether git tracks a note. Every request of a run needs to know, and git takes its time: it is asked again only when
 * the index has changed, as a pull or a commit does. Our own writing changes nothing about it.
 */
export async function isTrackedNote(path: string): Promise<boolean> {
  const index = indexOf(dirname(path))
  // Without a repository nothing was cloned.
  if (!index) return false
  const stamp = index + stampOf(index)
  const known = answers.get(path)
  if (known?.stamp === stamp) return known.isTracked
  const answer = await isTracked(path)
  answers.set(path, { stamp, isTracked: answer })
  dropOldest(answers, 200)
  return answer
}

/** Where the repository around a folder lists what it tracks. Empty without a repository. */
export function indexOf(folder: string): string {
  const git = join(folder, '.git')
  if (statSync(git, { throwIfNoEntry: false })) {
    // In a worktree or a submodule it is a file, which says where the rest lies.
    const elsewhere = /^gitdir: (.+)/.exec(folderText(folder, '.git'))?.[1]
    return join(elsewhere ? resolve(folder, elsewhere) : git, 'index')
  }
  const parent = dirname(folder)
  return parent === folder ? '' : indexOf(parent)
}

/** Another one whenever the file has changed. */
export function stampOf(path: string): string {
  const found = statSync(path, { throwIfNoEntry: false })
  return found ? `${found.ino} ${found.mtimeMs} ${found.size};` : ';'
}
