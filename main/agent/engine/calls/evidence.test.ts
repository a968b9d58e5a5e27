/*
 * Checks what a run writes down about its calls, and which calls count as changing something.
 * Calls are prepared from JSON as in a real run but never executed; the outcome and the written
 * files are passed in by hand. The assertions then read the run's evidence and flags.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { changesThings, recordEvidence } from './evidence.ts'
import { prepareCall } from './prepare.ts'

test('what a call has written is reported under the name that it got, also when the call failed', () => {
  const { run } = testRun({ workspace: tempFolder() })
  // The outcome is fixed to failed, so each path that is recorded comes from the list of written
  // files alone.
  const note = (name: string, args: object, written: string[]) =>
    recordEvidence(run, prepareCall({ id: '1', name, args: JSON.stringify(args) }), false, written)
  note('multi_file_edit', { files: [{ path: 'a' }, { path: 'b' }] }, [join(run.workspace, 'a')])
  note('pdf_make', { output: 'offer.md' }, [join(run.workspace, 'offer.pdf')])
  note('preview_screenshot', { path: 'look.png' }, [join(run.workspace, 'look.png')])
  // "b" was asked for but not written, "offer.md" became "offer.pdf", and the screenshot is not
  // counted as work. Paths inside the workspace are kept relative to it.
  expect([...run.evidence.touchedFiles]).toEqual(['a', 'offer.pdf'])
})

test('a run knows which skills it has loaded, and that it was told to forget something, even where that failed', () => {
  const { run } = testRun()
  const note = (name: string, args: object, ok = true) =>
    recordEvidence(run, prepareCall({ id: '1', name, args: JSON.stringify(args) }), ok)
  note('use_skill', { slug: ' ship ' })
  note('use_skill', { slug: 'none' }, false)
  note('remember', { content: 'Use pnpm' })
  expect([[...run.evidence.skillsUsed], run.flags.forgot]).toEqual([['ship'], false])
  // The action is compared without regard to case. The flag is set although the call failed,
  // unlike a skill, which counts just when it loaded.
  note('remember', { action: 'Forget', content: 'pnpm' }, false)
  expect(run.flags.forgot).toBe(true)
})

test('a conversion changes things when its answer goes to a file', () => {
  const { run } = testRun()
  const decode = (args: object) =>
    prepareCall({ id: '1', name: 'decode_base64', args: JSON.stringify({ text: 'YQ', ...args }) })
  expect(changesThings(decode({}))).toBe(false)
  // The destination alone turns a reading tool into one that changes things, and lets its file be
  // recorded.
  const saved = decode({ dest: 'out/a' })
  expect(changesThings(saved)).toBe(true)
  recordEvidence(run, saved, true, [join(run.workspace, 'out/a')])
  expect([...run.evidence.touchedFiles]).toEqual(['out/a'])
})
