/*
 * Checks what becomes of the user's learned data when it is cleared or exported. Each test works
 * on fresh temporary folders for the user data, the built-in skills and the workspace. The first
 * follows a learned line from MEMORY.md into the snapshot and out again; the second sends a
 * profile through export and import.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { trustFolder } from '../../agent/memory/consent.ts'
import { memorySnapshot } from '../../agent/memory/snapshot/build.ts'
import { loadDNA, saveDNA } from '../../agent/memory/userModel/store.ts'
import { setConfineRoot } from '../../services/files/roots.ts'
import { privacy } from './privacy.ts'
import { settings } from './settings.ts'

let workspace: string
beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  vi.stubEnv('VAROVA_SKILLS_BUILTIN_DIR', tempFolder())
  setConfineRoot(null)
  workspace = tempFolder()
  // The tests write dna.json straight into this folder, and writeFileSync does not create folders.
  mkdirSync(join(workspace, '.varova'))
})

const named = (name: string) => ({ profile: { name } })
/**
 * A function, because workspace gets its value only in beforeEach.
 */
const layer = () => join(workspace, '.varova/dna.json')

test('clearing the learned memory leaves what the user wrote, and no copy of the rest', async () => {
  // This folder is trusted, unlike the one in the next test, whose layer is left out of the
  // export.
  trustFolder(workspace)
  writeFileSync(
    join(workspace, 'MEMORY.md'),
    '## Remembered\n- Never push on Friday\n\n## Learned\n- Use pnpm\n',
  )
  writeFileSync(layer(), JSON.stringify(named('Mona')))
  await memorySnapshot({ workspace, decisions: ['Use pnpm'] })
  const snapshot = () => readFileSync(join(workspace, '.varova/memory-snapshot.json'), 'utf8')
  // Without this, the last expectation would also pass if the line had never reached the snapshot.
  expect(snapshot()).toContain('pnpm')

  expect(await privacy.secClearMemory?.(workspace)).toEqual({ ok: true, cleared: true })
  // The whole learned section goes, with its heading and the blank line before it.
  expect(readFileSync(join(workspace, 'MEMORY.md'), 'utf8')).toBe('## Remembered\n- Never push on Friday\n')
  expect(existsSync(layer())).toBe(false)
  expect(snapshot()).not.toContain('pnpm')
})

test('what a strange folder says of the user does not travel with their profile', async () => {
  // The user's own profile says Mona, and the folder, which nobody has trusted, says Eve.
  saveDNA(named('Mona'))
  writeFileSync(layer(), JSON.stringify(named('Eve')))
  // Through JSON and back, as a profile kept in a file would go; undefined values and methods are
  // lost on the way.
  const profile = JSON.parse(JSON.stringify(await settings.profileExport?.(workspace)))
  expect(profile.dna).toMatchObject(named('Mona'))
  expect(await settings.profileImport?.(profile, workspace)).toMatchObject({ ok: true, dna: true })
  expect((await loadDNA()).profile.name).toBe('Mona')
})
