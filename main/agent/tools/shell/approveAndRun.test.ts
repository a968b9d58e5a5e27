import { expect, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { getSettings, saveSettings } from '../../../services/settings/store.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { approveAndRunCaptured } from './approveAndRun.ts'

const options = { title: 'Run tests', timeoutMs: 60_000, maxOutput: 1000 }

test('a command of our own runs where its card says, without our secrets', async () => {
  const { ctx, asked, put, at } = toolWorkspace()
  put('web/a', '')
  vi.stubEnv('MY_API_KEY', 'x')
  // Exit code 1 is deliberate: a command that ran and failed still gives a captured run, and only
  // one that didn't run gives a tool outcome.
  const calls = standIns({ npm: 'echo "2 passed"; exit 1' })
  const cwd = at('web')
  const run = await approveAndRunCaptured("npm run test -- -t 'a; b'", ctx, { ...options, cwd })
  expect(run).toMatchObject({ output: '2 passed\n', exitCode: 1, durationMs: expect.any(Number) })
  // The quoted `a; b` arrives as one argument, so the semicolon hasn't split the command.
  expect(calls('npm')).toMatchObject([{ args: ['run', 'test', '--', '-t', 'a; b'], input: '', cwd }])
  expect(calls('npm')[0]?.env).not.toHaveProperty('MY_API_KEY')
  expect(asked).toMatchObject([{ kind: 'command', title: 'Run tests', payload: { cwd } }])
  expect(asked[0]).not.toHaveProperty('force')
})

test('a refused command does not run', async () => {
  const { ctx } = toolWorkspace({}, { allow: false })
  const calls = standIns({ npm: '' })
  expect(await approveAndRunCaptured('npm test', ctx, options)).toMatchObject({ ok: false })
  expect(calls('npm')).toEqual([])
})

test('what should be kept away from this machine runs in its container, or not at all', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  saveSettings({ ...getSettings(), agent: { ...getSettings().agent, isolation: { profile: 'docker' } } })
  const tools = toolWorkspace({ 'package.json': '{"scripts":{"test":"vitest run"}}' })
  // `docker run` prints a test result, and every other docker call gets a version number for an
  // answer.
  let calls = standIns({ npm: '', docker: 'case $1 in run) echo "1 passed";; *) echo 24.0;; esac' })
  expect(await tools.call('test_run', {})).toMatchObject({ ok: true })
  expect(calls('docker').at(-1)?.args.at(-1)).toContain('npm run test')
  // npm on this machine must stay untouched, although the command line names it.
  expect(calls('npm')).toEqual([])

  // Now each docker call fails. The command must not fall back to this machine.
  calls = standIns({ npm: '', docker: 'exit 1' })
  // The gates have to exist before the call, or the empty record below would prove nothing:
  // `testRun` skips recording when the session has none.
  const gates = createRunGates(tools.ctx.sessionId)
  expect((await tools.call('test_run', {})).output).toContain('The command was NOT executed')
  expect((await tools.call('run_background', { command: 'npm start' })).output).toContain('NOT executed')
  expect([calls('npm'), gates.testRecord.all()]).toEqual([[], []])
})
