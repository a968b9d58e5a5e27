import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { toolContext } from '../../../../test/support/toolContext.ts'
import { changesThings, recordEvidence } from './evidence.ts'
import { prepareCall } from './prepare.ts'

test('a file that was written is reported, also when the same call failed for another', () => {
  const workspace = tempFolder()
  const { run } = testRun({ workspace })
  const { ctx } = toolContext(workspace)
  const args = JSON.stringify({ files: [{ path: 'a' }, { path: 'b' }] })
  run.gates.recordTouch(join(workspace, 'a'), null)
  recordEvidence(run, ctx, prepareCall({ id: '1', name: 'multi_file_edit', args }), false)
  expect([...run.evidence.touchedFiles]).toEqual(['a'])
})

test('a run knows which skills it has loaded, and that it was told to forget something, even where that failed', () => {
  const { run } = testRun()
  const { ctx } = toolContext(run.workspace)
  const note = (name: string, args: object, ok = true) =>
    recordEvidence(run, ctx, prepareCall({ id: '1', name, args: JSON.stringify(args) }), ok)
  note('use_skill', { slug: ' ship ' })
  note('use_skill', { slug: 'none' }, false)
  note('remember', { content: 'Use pnpm' })
  expect([[...run.evidence.skillsUsed], run.flags.forgot]).toEqual([['ship'], false])
  note('remember', { action: 'Forget', content: 'pnpm' }, false)
  expect(run.flags.forgot).toBe(true)
})

test('a conversion changes things when its answer goes to a file', () => {
  const { run } = testRun()
  const { ctx } = toolContext(run.workspace)
  const decode = (args: object) =>
    prepareCall({ id: '1', name: 'decode_base64', args: JSON.stringify({ text: 'YQ', ...args }) })
  expect(changesThings(decode({}))).toBe(false)
  const saved = decode({ dest: 'out/a' })
  expect(changesThings(saved)).toBe(true)
  run.gates.recordTouch(join(run.workspace, 'out/a'), null)
  recordEvidence(run, ctx, saved, true)
  expect([...run.evidence.touchedFiles]).toEqual(['out/a'])
})
