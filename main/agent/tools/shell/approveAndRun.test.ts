import { expect, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { approveAndRunCaptured } from './approveAndRun.ts'

const options = { title: 'Run tests', timeoutMs: 60_000, maxOutput: 1000 }

test('a command of our own runs where its card says, without our secrets', async () => {
  const { ctx, asked, put, at } = toolWorkspace()
  put('web/a', '')
  vi.stubEnv('MY_API_KEY', 'x')
  const calls = standIns({ npm: 'echo "2 passed"; exit 1' })
  const cwd = at('web')
  const run = await approveAndRunCaptured("npm run test -- -t 'a; b'", ctx, { ...options, cwd })
  expect(run).toMatchObject({ output: '2 passed\n', exitCode: 1, durationMs: expect.any(Number) })
  expect(calls('npm')).toMatchObject([{ args: ['run', 'test', '--', '-t', 'a; b'], input: '', cwd }])
  expect(calls('npm')[0]?.env).not.toHaveProperty('MY_API_KEY')
  expect(asked).toMatchObject([{ kind: 'command', title: 'Run tests', payload: { cwd } }])
  expect(asked[0]).not.toHaveProperty('force')
})

test('a refused command does not run', async () => {
  const { ctx } = toolWorkspace({}, { allow: false })
  const calls = standIns({ npm: '' })
  expect(await approveAndRunCaptured('npm test', ctx, options)).toBeNull()
  expect(calls('npm')).toEqual([])
})
