/*
 * Takes one skill through saving, reading and deleting by way of the page's handlers, with the
 * refusals in between.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { skills } from './skills.ts'

test('the page reads a skill as it was written, and can only write where the user has skills', async () => {
  const workspace = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  vi.stubEnv('VAROVA_SKILLS_BUILTIN_DIR', tempFolder())
  // 2000 times 12 characters less the trimmed line break make 23,999, long enough to show a body
  // that was cut.
  const body = 'Look twice.\n'.repeat(2000).trim()
  // 'builtin' is no scope to write to, so the skill lands in the workspace, as the next line
  // shows.
  expect(await skills.skillsSave?.(workspace, { name: ' Long ', body }, 'builtin')).toBe('long')
  expect(await skills.skillsRead?.(workspace, 'long')).toMatchObject({ scope: 'workspace', body, files: [] })
  expect(await skills.skillsRead?.(workspace, 'missing')).toBeNull()
  // A text is no record, so the draft has an empty name, and the save is refused.
  await expect(skills.skillsSave?.(workspace, 'no record', 'global')).rejects.toThrow('A skill needs a name.')

  expect(await skills.skillsTrust?.('')).toMatchObject({ ok: false })
  expect(await skills.skillsTrust?.(workspace)).toEqual({ ok: true })
  expect(await skills.skillDelete?.(workspace, 'long')).toEqual({ ok: true })
  // Deleting what is already gone is answered with false and does not throw.
  expect(await skills.skillDelete?.(workspace, 'long')).toEqual({ ok: false })
  expect(existsSync(join(workspace, '.varova/skills/long'))).toBe(false)
})
