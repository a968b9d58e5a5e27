import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { list } from '../../../services/checkpoints/index.ts'
import { gate } from '../approval/gate.ts'
import { cleanUpRun } from '../completion/endings.ts'
import { checkpointBeforeTurn } from './checkpoints.ts'

beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))

function project() {
  const workspace = tempFolder()
  writeFileSync(join(workspace, 'a.txt'), 'a')
  return workspace
}

const write = (path: string) => ({ kind: 'write' as const, title: 'Write', detail: '', payload: { path } })
const labels = async (workspace: string) => (await list(workspace)).map(({ label }) => label)

test('a run keeps the files once before its first write, and the next run before its turn', async () => {
  const workspace = project()
  const { run } = testRun({ workspace, mode: 'fullAccess' })
  await checkpointBeforeTurn(run)
  expect(await labels(workspace)).toEqual([])
  const early = Promise.all(['a.txt', 'b.txt'].map((path) => gate(run, write(path))))
  expect(await early).toEqual([true, true])
  await gate(run, write('c.txt'))
  expect(await labels(workspace)).toEqual(['before-agent-edit'])

  cleanUpRun(run)
  const next = testRun({ workspace, params: run.params })
  await checkpointBeforeTurn(next.run)
  await checkpointBeforeTurn(next.run)
  expect((await labels(workspace)).sort()).toEqual(['before-agent-edit', 'before-turn'])
})

test('the user can do without checkpoints', async () => {
  const workspace = project()
  const { run } = testRun({ workspace, mode: 'fullAccess' })
  const settings = { ...run.settings, checkpointsEnabled: false }
  expect(await gate({ ...run, settings }, write('a.txt'))).toBe(true)
  expect(await labels(workspace)).toEqual([])
})
