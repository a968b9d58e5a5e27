import { basename, dirname } from 'node:path'
import { git } from './run.ts'

/**
 * Whether a file belongs to the repository it lies in. It came with a clone then, and says nothing about what the user
 * wants. Where git can't tell, it counts as tracked.
 */
export async function isTracked(path: string): Promise<boolean> {
  const folder = dirname(path)
  const place = await git(folder, ['rev-parse', '--show-prefix'])
  // Without git nothing was cloned.
  if (place.code === 127 || /not a git repository/i.test(place.stderr)) return false
  const way = place.stdout.replace(/\n$/, '') + basename(path)
  // On many disks `.Varova` is `.varova`, while git minds the difference.
  const listed = await git(folder, ['ls-files', '--error-unmatch', '--', `:(top,icase,literal)${way}`])
  return listed.code !== 1
}
