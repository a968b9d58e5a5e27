/*
 * Plays scripted model turns through whole passes and checks when edits set off a test run, which
 * command is run and what the model reads of it. One scripted write makes one turn, so three in a
 * row reach the threshold. The outcome is read from the emitted events, the next request and the
 * run's test record.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { turn } from '../../../../test/support/modelServer/index.ts'
import { notices, playPass } from '../../../../test/support/playPass.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'

const write = (path: string, content = 'text') => turn.tool('write_file', { path, content })

/** A project with two tests, one of which knows `src/price.js`. */
function project() {
  const workspace = tempFolder()
  for (const folder of ['src', 'test']) mkdirSync(join(workspace, folder))
  // No src/price.js yet: the first scripted edit creates it. The other test throws once loaded, so
  // exit code 0 proves that only the narrowed command ran.
  const files = {
    'package.json': JSON.stringify({ scripts: { test: 'node --test' } }),
    'test/price.test.js': `require('node:assert').equal(require('../src/price')(2), 20)`,
    'test/other.test.js': `throw new Error('not asked for')`,
  }
  for (const [path, text] of Object.entries(files)) writeFileSync(join(workspace, path), text)
  return workspace
}

test('three edits are tested, by the tests that know them', async () => {
  const { run, events, start, requests } = await playPass(
    [
      write('src/price.js', 'module.exports = (n) => n * 10'),
      write('a.txt'),
      write('b.txt'),
      turn.text('Ok.'),
    ],
    { workspace: project(), mode: 'fullAccess' },
  )
  await start()
  const command = 'npm run test -- "test/price.test.js"'
  expect(notices(events, 'sys')).toEqual([
    `[impact] 1/2 test file(s) import the changed modules → narrowed: ${command}`,
    `[auto-verify] ${command}`,
  ])
  expect(events.filter(({ type }) => type === 'verify_run')).toMatchObject([{ cmd: command, exitCode: 0 }])
  // The fourth request is the first after the third edit, so the note must stand last in it.
  expect(requests[3]?.conversation.at(-1)?.text).toBe(
    `[system] Auto-verify ran \`${command}\` → exit code 0. Verification PASSED — continue with the task.`,
  )
  expect(run.gates.testRecord.all()).toMatchObject([{ phase: 'after', command, exitCode: 0 }])
})

test('a failure comes with its output, and only so often in a row', async () => {
  // Runs follow edits 3 and 6. After edit 9 three are untested again, but no turn without an edit
  // has reset the two runs, so no third comes.
  const edits = Array.from({ length: 9 }, (_, at) => write(`${at}.txt`))
  const { events, start, requests } = await playPass([...edits, turn.text('Ok.')], {
    mode: 'autoEdit',
    agent: { verifyCommand: 'echo no lamp; exit 3' },
  })
  await start()
  expect(events.filter(({ type }) => type === 'verify_run')).toHaveLength(2)
  expect(requests[3]?.conversation.at(-1)?.text).toMatch(/exit code 3\. Verification FAILED .*\n\nno lamp\n$/)
})

// Three edits and a set command would bring a run, so a single setting holds it back in each case.
test.each([
  ['default', {}],
  ['fullAccess', { autoVerify: false }],
  // The command would run on this machine.
  ['fullAccess', { isolation: { profile: 'strict' } }],
] as const)('in mode %s with %o nothing is run unasked', async (mode, agent) => {
  const { events, start } = await playPass(
    [...['a', 'b', 'c'].map((path) => write(path)), turn.text('Ok.')],
    {
      mode,
      agent: { verifyCommand: 'true', ...agent },
    },
  )
  await start()
  expect(events.filter(({ type }) => type === 'verify_run')).toEqual([])
})
