import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../shared/session.ts'
import { currentPhase, runSteps } from './phases.ts'

let count = 0
const row = (more: Partial<ChatMessage>): ChatMessage => ({
  id: String(++count),
  role: 'assistant',
  content: '',
  timestamp: 10,
  ...more,
})
const say = (content: string, more: Partial<ChatMessage> = {}) => row({ content, ...more })
const call = (toolName: string) =>
  row({ role: 'tool', kind: 'tool_call', toolName, toolCallId: `c-${toolName}` })
const result = (toolName: string) => row({ role: 'tool', kind: 'tool_result', toolCallId: `c-${toolName}` })

test.each<[string, ChatMessage[], number, string]>([
  ['a command runs', [call('run_command')], 0, 'run'],
  ['a command has ended', [result('run_command'), call('run_command')], 0, 'work'],
  ['a reply reasons', [say('<think>plan', { streaming: true })], 9000, 'think'],
  ['a reply reasons apart', [say(' ', { streaming: true, thinking: 'plan' })], 0, 'think'],
  ['a reply grows', [say('<think>a</think>b', { streaming: true })], 100, 'build'],
  ['a reply hangs', [say('<think>a</think>b', { streaming: true })], 5000, 'wait'],
])('now: %s', (_, rows, quietMs, phase) => {
  expect(currentPhase(rows, quietMs)).toBe(phase)
})

test('steps: what came before the run does not count, and one open call keeps its step active', () => {
  const old = { ...call('edit_file'), timestamp: 1 }
  const rows = [old, say('Hm'), call('run_command'), result('run_command'), call('test_run')]
  expect(runSteps(rows, 5)).toEqual({
    think: 'done',
    work: 'pending',
    build: 'pending',
    run: 'active',
    prove: 'pending',
  })
  expect(runSteps([old], 5).think).toBe('active')
})
