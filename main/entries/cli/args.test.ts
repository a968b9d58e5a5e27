import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { readTaskArgs } from './args.ts'

test.each([
  ['--help', { task: '--help', mode: 'fullAccess', model: 'gpt-4o', provider: 'custom' }],
  ['fix the test --mode plan', { task: 'fix the test', mode: 'plan' }],
  ['fix --image a.png --image b.png the --verbose test', { task: 'fix the --verbose test' }],
  ['fix --print-cap abc', { task: 'fix', maxPrint: 400 }],
  ['fix --print-cap 20 --mode', { task: 'fix', maxPrint: 20, mode: 'fullAccess' }],
  ['--workspace / --mode plan', { task: '', mode: 'plan', workspace: resolve('/') }],
  ['--model', { task: '', model: '' }],
])('%s', (line, expected) => {
  expect(readTaskArgs(line.split(' '), {})).toMatchObject(expected)
})

test.each([
  ['--mode Plan', '--mode is one of plan, default, autoEdit, fullAccess, not "Plan".'],
  ['fix --workspace', '--workspace needs a path.'],
  ['fix --workspace /no/such', `--workspace: there is no folder ${resolve('/no/such')}.`],
])('%s is refused', (line, message) => {
  expect(() => readTaskArgs(line.split(' '), {})).toThrow(message)
})

test('the environment says what the options leave open', () => {
  const env = { PLIMO_MODE: 'default', PLIMO_MODEL: 'a', PLIMO_PROVIDER: 'ollama', PLIMO_API_KEY: 'k' }
  expect(readTaskArgs(['x', '--model', 'b'], env)).toMatchObject({
    mode: 'default',
    model: 'b',
    provider: 'ollama',
    apiKey: 'k',
  })
})
