/*
 * Checks that `isFile` answers false, and does not throw, for whatever is no regular file inside
 * the confined folder.
 */
import { symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { setConfineRoot } from '../roots.ts'
import { isFile } from './reveal.ts'

test('only files of the workspace are offered to be opened', async () => {
  const [root, outside] = [tempFolder(), tempFolder()]
  for (const folder of [root, outside]) writeFileSync(join(folder, 'a'), '')
  symlinkSync(join(outside, 'a'), join(root, 'link'))
  setConfineRoot(root)
  // The link lies in the workspace but its target does not; the bare `a` fails for not being
  // absolute.
  const paths = [join(root, 'a'), join(root, 'none'), root, join(root, 'link'), join(outside, 'a'), 'a']
  expect(await Promise.all(paths.map(isFile))).toEqual([true, false, false, false, false, false])
})
