/*
 * Checks which cause and which fix the failure report names for typical outputs. No command is
 * run: explain hands made-up output and an exit code to failureReport and picks two pieces out of
 * the text. The package test needs a real folder, because the hint depends on its package.json.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { failureReport } from './commandFailure.ts'

async function explain(command: string, output: string, exitCode = 1, cwd = '/ws') {
  // The capture limit of 1 has no effect, as it appears solely in the note on truncated output.
  const report = await failureReport({ command, cwd, output, shown: output, exitCode, captureCap: 1 })
  // The cause is the text before the first dash of the diagnosis, and the fix is the rest of its
  // line.
  return [/diagnosis: (.*?) —/.exec(report)?.[1], /\n {2}fix: (.*)/.exec(report)?.[1]]
}

test.each([
  [
    'FOO=1 sudo /usr/bin/Python3 a.py',
    '',
    127,
    'command not found',
    'Python is required — install from https://www.python.org/downloads/ (Windows: "winget install Python.Python.3") then retry.',
  ],
  [
    'frob -x',
    'bash: frob: command not found',
    127,
    'command not found',
    'install "frob" (or correct its PATH) then retry.',
  ],
  // The program is there; its file is not.
  [
    'cat a.txt',
    'cat: a.txt: No such file or directory',
    1,
    'command not found',
    'check every path in the command and the working directory, then retry.',
  ],
  [
    'npm run lint',
    'npm error Missing script: "lint"',
    1,
    'missing script',
    'list the scripts in package.json and use an existing name, or use /test <cmd>.',
  ],
  [
    'node a.js',
    '\u001b[31mEACCES\u001b[39m: open',
    1,
    'permission denied',
    'run with elevated privileges or change the file/folder permissions, then retry.',
  ],
  [
    'node a.js',
    'Error: Cannot find module x',
    1,
    'missing dependency',
    'install the missing package in /ws (npm install / pip install) then retry.',
  ],
  [
    'vite',
    'Port 5173 is in use',
    1,
    'port already in use',
    'stop the process holding the port or pick a different port, then retry.',
  ],
])('%s: %s', async (command, output, exitCode, cause, fix) => {
  expect(await explain(command, output, exitCode)).toEqual([cause, fix])
})

test('a package without tests is told apart from one whose tests fail', async () => {
  const cwd = tempFolder()
  const missing = 'npm error Missing script: "test"'
  expect((await explain('npm test', missing, 1, cwd))[1]).toMatch(/^no package\.json in /)
  writeFileSync(join(cwd, 'package.json'), '{"scripts":{"test:unit":"vitest"}}')
  // The anchors at both ends prove that the general advice for a missing script is not added to
  // the more precise hint.
  expect((await explain('cd . && npm test', missing, 1, cwd))[1]).toMatch(
    /^no test script in package\.json — .* arbitrary test command\.$/,
  )
  // "test:unit" is not the plain test command and "1 failed" fits no cause, so the general advice
  // is left.
  expect((await explain('npm run test:unit', '1 failed', 1, cwd))[1]).toMatch(/^read the error output tail/)
})
