/*
 * Judges each task straight after its preparation, with no answer and no calls: an empty fault
 * would mean success.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { judge, prepare, TASK_SLUGS } from '../test/skills/play.js'
import { tempFolder } from '../test/support/tempFolder.ts'

test.skipIf(process.platform === 'win32').each(TASK_SLUGS)('%s: no work is not good work', (slug) => {
  const folder = join(tempFolder(), 'project')
  prepare(slug, folder)
  expect(judge(slug, folder, '', [])).not.toBe('')
})
