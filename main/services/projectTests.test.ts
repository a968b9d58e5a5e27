/*
 * Checks how a test command is read from a project's files, without running it. The first table
 * lays files into a folder and looks at the command; the last looks at which runner would get the
 * arguments of an npm script.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { detectProjectTestCommand } from './projectTests.ts'

const scripts = (given: Record<string, string>) => JSON.stringify({ scripts: given })
const UNWRITTEN = 'echo "Error: no test specified" && exit 1'
const PYTEST = `${process.platform === 'win32' ? 'python' : 'python3'} -m pytest -q`

// Rows with several signs pin which one wins: a blank `test:unit` gives way to `test`, and behind
// a broken package.json Jest's config comes before `go.mod`. In the Makefile that yields nothing,
// `test := 1` is an assignment and `latest:` another target.
test.each<[Record<string, string>, string | undefined]>([
  [{ 'package.json': scripts({ test: 'vitest', 'test:unit': 'vitest unit' }) }, 'npm run test:unit'],
  [{ 'package.json': scripts({ test: 'node --test', 'test:unit': ' ' }) }, 'npm run test'],
  [{ 'package.json': scripts({ test: UNWRITTEN }), 'vitest.config.ts': '' }, 'npx vitest run'],
  [{ 'package.json': scripts({ test: 'echo start && node --test' }) }, 'npm run test'],
  [{ 'package.json': '{ broken', 'jest.config.js': '', 'go.mod': '' }, 'npx jest'],
  [{ 'pyproject.toml': '[tool.pytest.ini_options]', Makefile: 'test:\n\tpytest' }, PYTEST],
  [{ 'tests/unit/test_price.py': '' }, PYTEST],
  [{ 'pyproject.toml': '[project]', 'Cargo.toml': '' }, 'cargo test'],
  [{ 'go.mod': 'module a' }, 'go test ./...'],
  [{ Makefile: 'build:\n\techo\ntest: build\n\t./check' }, 'make test'],
  [{ Makefile: 'test := 1\nlatest:\n\techo test:' }, undefined],
  [{ 'index.js': '' }, undefined],
])('%o is tested with %s', async (files, command) => {
  const folder = tempFolder()
  for (const [name, text] of Object.entries(files)) {
    // Names such as `tests/unit/test_price.py` need their folders first.
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  // The `?.` turns null into the undefined that the rows expect.
  expect((await detectProjectTestCommand(folder))?.command).toBe(command)
})

test('a folder that is not there has no tests', async () => {
  expect(await detectProjectTestCommand(join(tempFolder(), 'gone'))).toBeNull()
})

// Null where the arguments would miss the runner: after `vitest run && eslint .` they go to
// eslint.
test.each([
  ['vitest run', 'vitest'],
  ['tsc --noEmit && cross-env CI=1 jest --ci', 'jest'],
  ['node --import tsx --test', 'node'],
  ['node --test --enable-source-maps', 'node'],
  ['node --test test/', null],
  ['vitest run && eslint .', null],
  ['eslint jest.config.js', null],
])('the script %j hands its arguments to %s', async (script, runner) => {
  const folder = tempFolder()
  writeFileSync(join(folder, 'package.json'), scripts({ test: script }))
  expect(await detectProjectTestCommand(folder)).toEqual({ command: 'npm run test', runner })
})
