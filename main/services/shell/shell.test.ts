import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { setConfineRoot } from '../files/roots.ts'
import { setLogLevel } from '../log/log.ts'
import { runCaptured } from './captured.ts'
import { findOnPath } from './programPath.ts'
import { pythonModuleAvailable } from './python.ts'
import { runProgram } from './runProgram.ts'
import { sanitizeSpawnEnv } from './spawnEnv.ts'
import { safeTerminalCwd } from './terminalCwd.ts'
import { versionOf } from './versionOf.ts'

beforeEach(() => setLogLevel('error'))

test.each([
  ['echo out; echo err >&2', 'out\nerr\n', 0],
  ['echo a # a comment at the end', 'a\n', 0],
  ['echo a &', 'a\n', 0],
  ['cat; echo done', 'done\n', 0], // its input is at an end
  ['exit 3', '', 3],
  ['kill -KILL $$', '', 137],
  ["printf 'مرحبا'", 'مرحبا', 0],
])('%s', async (command, output, exitCode) => {
  expect(await runCaptured(command, tempFolder())).toEqual({ output, exitCode })
})

test('a here-document at the end of a command is written as it stands', async () => {
  const folder = tempFolder()
  await runCaptured("cat > h.txt <<'EOF'\nhello\nEOF", folder)
  expect(readFileSync(join(folder, 'h.txt'), 'utf8')).toBe('hello\n')
})

test('a failing command fails however much it prints', async () => {
  const run = await runCaptured('seq 1 60000; false', tempFolder())
  expect(run.exitCode).toBe(1)
  expect(run.output).toHaveLength(99_976 + 21)
  expect(run.output.endsWith('\n… [output truncated]')).toBe(true)
})

test('at the time limit everything that the command started is ended', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const folder = tempFolder()
  const running = runCaptured('sleep 60 & echo started; touch ready; wait', folder, 500)
  await vi.waitFor(() => expect(existsSync(join(folder, 'ready'))).toBe(true))
  vi.advanceTimersByTime(1000)
  // A job that lived on would hold the output open, and the clock stands still.
  expect(await running).toEqual({
    output: 'started\n\n[varova] command timed out after 1000ms',
    exitCode: -1,
  })
})

test('an abort, a missing folder and a refusal are answers too', async () => {
  const folder = tempFolder()
  const aborted = await runCaptured('sleep 60', folder, undefined, { signal: AbortSignal.abort() })
  expect(aborted).toEqual({ output: '\n[varova] command aborted', exitCode: -1 })
  const lost = await runCaptured('ls', join(folder, 'gone'))
  expect(lost).toEqual({ output: expect.stringContaining('[varova] spawn failed: '), exitCode: -1 })
  const tooLong = await runCaptured(`echo ${'x'.repeat(200_000)}`, folder)
  expect(tooLong).toEqual({ output: expect.stringMatching(/^COMMAND_TOO_LONG/), exitCode: -1 })
  const refused = await runCaptured('touch made; reboot', folder)
  expect(refused).toEqual({ output: expect.stringMatching(/^BLOCKED_DANGEROUS_COMMAND/), exitCode: -1 })
})

test('a program gets its arguments and its input as they are', async () => {
  const options = { cwd: tempFolder(), timeoutMs: 10_000 }
  const lines: string[] = []
  const run = await runProgram('sh', ['-c', 'cat; printf "%s" "$1" >&2; exit 4', '-', '$(x) "y"'], {
    ...options,
    input: 'one\rtwo\r\nthree',
    onLine: (line) => lines.push(line),
  })
  expect(run).toEqual({
    code: 4,
    stdout: 'one\rtwo\r\nthree',
    stderr: '$(x) "y"',
    ended: 'exit',
    truncated: false,
  })
  expect(lines.sort()).toEqual(['$(x) "y"', 'one', 'three', 'two'])
  expect(await runProgram('no-such-program', [], options)).toMatchObject({
    code: 127,
    ended: 'failed',
    stderr: expect.stringContaining('ENOENT'),
  })
})

test('a program ends at its limits', async () => {
  const cwd = tempFolder()
  const endless = await runProgram('sh', ['-c', 'yes'], { cwd, timeoutMs: 100, maxOutput: 3 })
  expect(endless).toMatchObject({ code: 124, ended: 'timeout', stdout: 'y\ny', truncated: true })
  const signal = AbortSignal.abort()
  expect(await runProgram('sleep', ['60'], { cwd, timeoutMs: 60_000, signal })).toMatchObject({ code: 130 })
})

test('a program that is given time cleans up before it goes', async () => {
  const abort = new AbortController()
  const run = await runProgram('sh', ['-c', 'trap "echo clean; exit" TERM; echo ready; sleep 60 & wait'], {
    cwd: tempFolder(),
    timeoutMs: 60_000,
    graceMs: 60_000,
    signal: abort.signal,
    onLine: (line) => line === 'ready' && abort.abort(),
  })
  expect(run).toMatchObject({ ended: 'abort', stdout: 'ready\nclean\n' })
})

test('a child gets no secrets', () => {
  vi.stubEnv('PLAIN', 'value')
  vi.stubEnv('SSH_AUTH_SOCK', '/tmp/agent')
  vi.stubEnv('MY_API_KEY', 'x')
  vi.stubEnv('HEADER', 'Bearer abc')
  vi.stubEnv('DB', 'postgres://me:pw@host/db')
  vi.stubEnv('DB_PLAIN', 'postgres://host/db')
  const env = sanitizeSpawnEnv({ GIVEN_TOKEN: 'kept' })
  expect(env).toMatchObject({
    PATH: process.env.PATH,
    PLAIN: 'value',
    DB_PLAIN: 'postgres://host/db',
    GIVEN_TOKEN: 'kept',
  })
  for (const name of ['SSH_AUTH_SOCK', 'MY_API_KEY', 'HEADER', 'DB']) expect(env).not.toHaveProperty(name)
})

test('a child takes our settings of git behind those that it is given', () => {
  vi.stubEnv('GIT_CONFIG_COUNT', '1')
  vi.stubEnv('GIT_CONFIG_KEY_0', 'user.name')
  vi.stubEnv('GIT_CONFIG_VALUE_0', 'Ada')
  const { stdout } = spawnSync('git', ['config', '--list'], { env: sanitizeSpawnEnv(), encoding: 'utf8' })
  for (const line of ['user.name=Ada', 'safe.barerepository=explicit', 'core.fsmonitor=false'])
    expect(stdout.split('\n')).toContain(line)
})

test('a program is looked for on the PATH alone', () => {
  const [first, second] = [tempFolder(), tempFolder()]
  writeFileSync(join(first, 'rg'), '')
  writeFileSync(join(second, 'rg.EXE'), '')
  const path = ['.', '', first, second].join(delimiter)
  expect(findOnPath('rg', path, ['.COM', '.EXE'])).toBe(join(second, 'rg.EXE'))
  expect(findOnPath('cmd.exe', path, ['.EXE'])).toBeNull()
})

test('a terminal works inside the workspace', async () => {
  const ws = tempFolder()
  mkdirSync(join(ws, 'sub'))
  symlinkSync('/etc', join(ws, 'out'))
  setConfineRoot(ws)
  expect(await safeTerminalCwd(join(ws, 'sub'))).toBe(join(ws, 'sub'))
  await expect(safeTerminalCwd(join(ws, 'out'), 'terminal cwd')).rejects.toThrow(
    'TERMINAL CWD_OUTSIDE_WORKSPACE',
  )
  await expect(safeTerminalCwd(join(ws, 'gone'))).rejects.toThrow(/^CWD_INVALID: ENOENT/)
  setConfineRoot(null)
})

test('a Python module is there when it can be imported, whatever lies in the folder', async () => {
  vi.stubEnv('TMPDIR', tempFolder())
  writeFileSync(join(process.env.TMPDIR ?? '', 'planted.py'), '')
  const found = await Promise.all(['json', 'planted', 'no_such_module'].map(pythonModuleAvailable))
  expect(found).toEqual([true, false, false])
})

test('a program is installed when it answers for its version', async () => {
  expect(await versionOf('node')).toBe(process.version)
  expect(await versionOf('no-such-program')).toBeNull()
})
