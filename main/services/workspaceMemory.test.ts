import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { setConfineRoot } from './files/roots.ts'
import { auditRecent } from './log/audit.ts'
import { readWorkspaceMemory, writeWorkspaceMemory } from './workspaceMemory.ts'

const NOT_FOUND = { ok: false, error: 'WORKSPACE_NOT_FOUND' }

let top: string
let workspace: string
beforeEach(() => {
  top = tempFolder()
  workspace = join(top, 'ws')
  for (const folder of ['ws', 'data', 'other']) mkdirSync(join(top, folder))
  vi.stubEnv('VAVEDI_TEST_USERDATA', join(top, 'data'))
  setConfineRoot(workspace)
})

test('the page reads the memory and writes it', async () => {
  expect(await readWorkspaceMemory(workspace)).toEqual({ ok: true, content: '' })
  const path = join(workspace, 'MEMORY.md')
  expect(await writeWorkspaceMemory(` ${workspace} `, 'مرحبا\n')).toEqual({ ok: true, path })
  expect(await readWorkspaceMemory(workspace)).toEqual({ ok: true, content: 'مرحبا\n' })
})

test('other places are not found, and the trail tells who tried to write there', async () => {
  for (const place of ['', 'ws', join(top, 'other'), join(workspace, 'none')]) {
    expect(await readWorkspaceMemory(place)).toEqual(NOT_FOUND)
    expect(await writeWorkspaceMemory(place, 'x')).toEqual(NOT_FOUND)
  }
  expect(auditRecent().map(({ detail }) => detail)).toEqual([
    { op: 'memory_write', path: join(top, 'other'), error: 'WORKSPACE_OUTSIDE_WORKSPACE' },
    { op: 'memory_write', path: 'ws', error: 'WORKSPACE_MUST_BE_ABSOLUTE' },
    { op: 'memory_write', path: '', error: 'WORKSPACE_REQUIRED' },
  ])
})

test('a link out of the workspace is neither read nor written', async () => {
  const secret = join(top, 'other', 'secret')
  writeFileSync(secret, 'secret')
  symlinkSync(secret, join(workspace, 'MEMORY.md'))
  expect(await readWorkspaceMemory(workspace)).toMatchObject({ ok: false })
  expect(await writeWorkspaceMemory(workspace, 'x')).toEqual({ ok: false, error: 'PATH_OUTSIDE_WORKSPACE' })
  expect(readFileSync(secret, 'utf8')).toBe('secret')
  expect(auditRecent()).toHaveLength(1)
})
