import { expect, test } from 'vitest'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { openConversation, receive } from '../../../test/support/page/conversation.ts'
import { useAppStore } from '../appStore.ts'

const verify = (exitCode: number): AgentEvent => ({
  type: 'verify_run',
  cmd: 'npm test',
  exitCode,
  outputTail: '',
})
const critic = (findings: number, critical: number): AgentEvent => ({
  type: 'critic_verdict',
  findings,
  critical,
  summary: '',
})
const end: AgentEvent = { type: 'turn_end' }

test.each<[string, AgentEvent[], string, string[]]>([
  ['nothing was proven', [end], 'unproven', []],
  ['all is well', [verify(0), end], 'proven', ['ok npm test — exit 0']],
  [
    'a gate has failed',
    [verify(0), critic(2, 1), end],
    'failed',
    ['ok npm test — exit 0', 'bad 2 findings · 1 critical'],
  ],
  ['a gate has doubts', [critic(1, 0), end], 'unproven', ['warn 1 findings · 0 critical']],
  ['the second try has passed', [verify(1), verify(0), end], 'proven', ['ok npm test — exit 0']],
  [
    'the run has failed',
    [verify(0), { type: 'error', message: 'x' }, end],
    'failed',
    ['ok npm test — exit 0'],
  ],
])('the proof when %s', (_, events, status, gates) => {
  openConversation()
  receive(...events)
  const { proof, proofVisible } = useAppStore.getState()
  expect(proof.status).toBe(status)
  expect(proof.gates.map(({ tone, detail }) => `${tone} ${detail}`)).toEqual(gates)
  expect(proofVisible).toBe(gates.length > 0)
})
