/*
 * Tests test_run and lint_check with small shell scripts in place of npm, make, ruff and the
 * linters, so each case fixes the output and the exit code that the tools have to interpret. The
 * calls that the scripts record show which arguments really arrived. The helpers filterOf and
 * placesIn are also tested directly, with tables of runners and output formats.
 */
import { chmodSync } from 'node:fs'
import { expect, test } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { filterOf, placesIn } from './testRun.ts'

/**
 * The text of the script tells which runner stands behind `npm run test`, and with it which filter
 * flag fits.
 */
const withTests = (script: string) => ({ 'package.json': JSON.stringify({ scripts: { test: script } }) })

test('a failing test is named with its place, and written down', async () => {
  const { ctx, asked, call, at } = toolWorkspace(withTests('vitest run'))
  const gates = createRunGates(ctx.sessionId)
  // The name is wrapped in colour codes and followed by two places. The answer has to drop the
  // colours, the column and the place in node_modules, which leaves src/sum.test.ts:7.
  const output = `\x1b[31m  × adds two numbers\x1b[0m\n ❯ ${at('src/sum.test.ts')}:7:21\n ❯ ${at('node_modules/v/i.js')}:1:1`
  const calls = standIns({ npm: `echo '${output}'; exit 1` })
  const answer = await call('test_run', { pattern: 'adds' })
  expect(answer.ok).toBe(false)
  expect(answer.output).toMatch(/^Tests FAILED \(exit code 1\): npm run test -- -t 'adds'\n/)
  expect(answer.output).toContain('FAILURES:\n- adds two numbers\n  at src/sum.test.ts:7\n\n')
  expect(asked).toMatchObject([{ title: 'Run tests', payload: { command: "npm run test -- -t 'adds'" } }])
  // The user is shown the pattern in quotes, as a shell needs it; the program itself receives the
  // bare word.
  expect(calls('npm')[0]?.args).toEqual(['run', 'test', '--', '-t', 'adds'])
  expect(gates.testRecord.all()).toMatchObject([{ phase: 'red', exitCode: 1, failed: ['adds two numbers'] }])
})

// A filtered pass is 'green' and a pass of the whole suite is 'after'. When every test was skipped
// nothing has been proved, so the call fails and records nothing, although npm ends with 0.
test.each([
  [{ pattern: 'adds' }, 'Tests  1 passed (1)', 'green'],
  [{}, 'Tests  9 passed (9)', 'after'],
  [{ pattern: 'nobody' }, 'Tests  9 skipped (9)', undefined],
])('passing tests with %j and "%s" are recorded as %s', async (args, output, phase) => {
  const { ctx, call } = toolWorkspace(withTests('vitest run'))
  const gates = createRunGates(ctx.sessionId)
  standIns({ npm: `echo '${output}'` })
  expect((await call('test_run', args)).ok).toBe(phase !== undefined)
  expect(gates.testRecord.all().map((run) => run.phase)).toEqual(phase ? [phase] : [])
})

test('a runner without a filter runs everything, and the answer says so', async () => {
  const { call } = toolWorkspace({ Makefile: 'test:\n\ttrue' })
  // The make target takes no name filter, so the pattern is left out of the arguments and the
  // answer has to admit it.
  const calls = standIns({ make: 'echo fine' })
  expect((await call('test_run', { pattern: 'adds' })).output).toContain('all tests ran, not only "adds"')
  expect(calls('make')[0]?.args).toEqual(['test'])
  const { call: inEmpty } = toolWorkspace()
  expect((await inEmpty('test_run', {})).output).toMatch(/^test_run: no test command found: .*Makefile/)
})

// Characters with a meaning for the shell and leading dashes are dropped, so a pattern can neither
// end its quotes nor pass as an option; '--' leaves nothing, and so no filter. For pytest plain
// words are joined with `and`, while a pattern that is already an expression stays as it is. An
// unknown runner gets no filter.
test.each([
  ['npm run test', 'mocha', 'a', " -- --grep 'a'"],
  ['npm run test', 'node', "--inspect $(x) o'k", " -- --test-name-pattern 'inspect x ok'"],
  ['python3 -m pytest -q', 'pytest', 'adds two', " -k 'adds and two'"],
  ['python3 -m pytest -q', 'pytest', 'adds and not two', " -k 'adds and not two'"],
  ['go test ./...', 'go', 'TestAdd', " -run 'TestAdd'"],
  ['cargo test', 'cargo', 'adds', " 'adds'"],
  ['npm run test', null, 'adds', ''],
  ['npx jest', 'jest', '--', ''],
] as const)('%s (%s) takes the name %j as %j', (command, runner, pattern, filter) => {
  expect(filterOf({ command, runner }, pattern)).toBe(filter)
})

test('places are found in the words of every runner', () => {
  const output = [
    'at Object.<anonymous> (/p/src/a.test.js:3:5)',
    'File "/p/tests/test_b.py", line 12, in test_b',
    'tests/test_b.py:12: AssertionError',
    'panicked at src/lib.rs:10:9',
    'at file:///p/c.test.mjs:4:1, file:///other/d.js:1, node:internal/x.js:9',
  ].join('\n')
  expect(placesIn(output, '/p')).toEqual([
    'src/a.test.js:3',
    'tests/test_b.py:12',
    'src/lib.rs:10',
    'c.test.mjs:4',
  ])
})

/** A project that has installed a linter, which says this and ends with this code. */
function linted(program: string, config: string, output: string, code: number) {
  const bin = `node_modules/.bin/${program}`
  // The script leaves its arguments in a file named args in its working folder, where the test
  // reads them back.
  const script = `#!/bin/sh\necho "$@" > args\nprintf '%s\\n' '${output}'\nexit ${code}\n`
  const workspace = toolWorkspace({ [bin]: script, [config]: '', '-x.ts': '', 'a.py': '' })
  // The linter is started as a program, so it needs the execute bit.
  chmodSync(workspace.at(bin), 0o755)
  return workspace
}

// An exit code above 0 is no verdict by itself: eslint's 1 with a summary means findings, its 2
// with other text means the linter broke, and tsc's 2 comes with an error that can be counted. The
// file -x.ts is passed as ./-x.ts so that it is not read as an option; tsc gets no path at all.
test.each([
  [
    'eslint',
    'eslint.config.js',
    '✖ 3 problems (2 errors, 1 warning)',
    1,
    './-x.ts',
    /^2 error\(s\), 1 warning/,
  ],
  [
    'eslint',
    '.eslintrc.json',
    'Oops! Something went wrong!',
    2,
    './-x.ts',
    /^lint_check: the linter itself failed/,
  ],
  ['tsc', 'tsconfig.json', 'a.ts(1,2): error TS2322: no', 2, '--noEmit', /^1 error\(s\), 0 warning/],
])('%s with %s that says %j', async (program, config, output, code, args, answer) => {
  const { call, text, asked } = linted(program, config, output, code)
  expect((await call('lint_check', { path: '-x.ts' })).output).toMatch(answer)
  expect([text('args').trim(), asked[0]?.title]).toEqual([args, 'Run linter'])
})

test('Python files go to a Python linter, and nobody else lints what lies outside', async () => {
  const { call } = linted('eslint', 'eslint.config.js', '', 0)
  // Answers --version with success, so that ruff counts as installed, and any other call with two
  // errors.
  const calls = standIns({ ruff: '[ "$1" = --version ] && echo 1 && exit; echo "Found 2 errors."; exit 1' })
  expect((await call('lint_check', { path: 'a.py' })).output).toMatch(/^2 error\(s\), 0 warning/)
  // The last call is the one that lints; a call for the version may stand before it.
  expect(calls('ruff').at(-1)?.args).toEqual(['check', 'a.py'])
  expect((await call('lint_check', { path: '../x.py' })).output).toMatch(/^PathEscapesWorkspace/)
})
