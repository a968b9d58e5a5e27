import { statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { dropOldest } from '../../services/dropOldest.ts'
import { isTracked } from '../../services/git/tracked.ts'

const answers = new Map<string, { stamp: string; isTracked: boolean }>()

/**
 * Whether git tracks a note. Every request of a run needs to know, and git takes its time: it is asked again only when
 * the file or the index has changed, as a pull or a commit may do.
 */
export async function isTrackedNote(path: string): Promise<boolean> {
  const stamp = stampOf(path) + stampOf(join(dirname(path), '..', '.git', 'index'))
  const known = answers.get(path)
  if (known?.stamp === stamp) return known.isTracked
  const answer = await isTracked(path)
  answers.set(path, { stamp, isTracked: answer })
  dropOldest(answers, 200)
  return answer
}

/** Another one whenever the file has changed. */
export function stampOf(path: string): string {
  const found = statSync(path, { throwIfNoEntry: false })
  return found ? `${found.ino} ${found.mtimeMs} ${found.size};` : ';'
}
