/*
 * Tries out the way from a typed test command to a process: refusals, real runs of Node's test
 * runner, and the question to the user. The refusals compare whole records, while the runs write a
 * small test into an empty folder and read the outcome. The dialog is replaced by prepared
 * answers.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { askToRunTests, runCommandOnce } from './testCommand.ts'

// The rows follow the order of the checks, and each passes those before its own. Fifteen times "
// x" behind "go test" makes 17 words, one too many. The last three are valid, so they get as far
// as the missing approval and still start nothing.
test.each([
  [' ', 'EMPTY_COMMAND'],
  ['npm test && id', 'UNSAFE_CHARACTERS'],
  ['npm test "a b"', 'UNSAFE_CHARACTERS'],
  ['pytest', 'BAD_COMMAND'],
  [`go test${' x'.repeat(15)}`, 'BAD_COMMAND'],
  ['bash test', 'COMMAND_NOT_ALLOWED'],
  ['npm install', 'ONLY_TEST_SCRIPTS'],
  ['yarn run build', 'ONLY_TEST_SCRIPTS'],
  ['node a.js', 'ONLY_TEST_SCRIPTS'],
  ['NPM run Test:unit', 'APPROVAL_REQUIRED'],
  ['node --test', 'APPROVAL_REQUIRED'],
  ['cargo test', 'APPROVAL_REQUIRED'],
])('"%s" is refused: %s', async (command, error) => {
  const folder = tempFolder()
  const result = { ok: false, code: null, cmd: command.trim(), cwd: folder, ms: 0, error }
  expect(await runCommandOnce(command, folder)).toMatchObject(result)
})

test('tests run with their own exit code, and without our keys', async () => {
  vi.stubEnv('OPENAI_API_KEY', 'sk-secret')
  const folder = tempFolder()
  // The name ends in ".test.js", by which "node --test" finds the file without being given it.
  const write = (check: string) =>
    writeFileSync(
      join(folder, 'a.test.js'),
      `const { CI, OPENAI_API_KEY } = process.env; require('node:test')('env', () => { ${check} })`,
    )
  write(`if (CI !== '1' || OPENAI_API_KEY) throw new Error('wrong')`)
  const run = () => runCommandOnce('node --test', folder, 120_000, true)
  expect(await run()).toMatchObject({ ok: true, code: 0, stdout: expect.stringContaining('pass 1') })
  write(`throw new Error('broken')`)
  expect(await run()).toMatchObject({ ok: false, code: 1, stdout: expect.stringContaining('broken') })
  expect(await runCommandOnce('node --test', join(folder, 'none'), 0, true)).toMatchObject({
    error: 'NO_WORKSPACE',
  })
})

test('nothing runs before the user has agreed', async () => {
  const folder = tempFolder()
  expect(await askToRunTests('node --test', folder, 0)).toMatchObject({ error: 'NO_WINDOW' })
  // An empty object will do, because only the presence of a window is asked for.
  vi.spyOn(platform(), 'window').mockReturnValue({} as never)
  const ask = vi.spyOn(platform(), 'ask').mockResolvedValueOnce(0).mockResolvedValueOnce(1)
  expect(await askToRunTests(' node x ', folder, 0)).toMatchObject({ error: 'DECLINED' })
  expect(ask.mock.lastCall?.[0].detail).toMatch(/^node x\n\nin: /)
  // The user's yes comes before the check of the command and doesn't replace it.
  expect(await askToRunTests('node x', folder, 0)).toMatchObject({ error: 'ONLY_TEST_SCRIPTS' })
})
