/*
 * Plays short runs of events into the store and checks the proof that is left at their end: its
 * status, its gates and whether the dock may show. Small builders fill each event with just the
 * fields that the proof reads, and the table joins them into runs that mostly close with the end
 * of the turn. The order within a run matters, since a later event can replace a gate or overturn
 * a verdict.
 */
import { expect, test } from 'vitest'
import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { openConversation, receive } from '../../../test/support/page/conversation.ts'
import { useAppStore } from '../appStore.ts'

const verify = (exitCode: number): AgentEvent => ({
  type: 'verify_run',
  cmd: 'npm test',
  exitCode,
  outputTail: '',
})
/**
 * The empty summary makes the gate word its own detail from the two counts, which is the text that
 * the table expects.
 */
const critic = (findings: number, critical: number): AgentEvent => ({
  type: 'critic_verdict',
  findings,
  critical,
  summary: '',
})
const sealed = (verdict: EventOf<'proof_package'>['verdict']): AgentEvent => ({
  type: 'proof_package',
  id: 'p',
  file: '/proofs/p.json',
  verdict,
  markdown: '',
})
const report = (outcome: EventOf<'task_report'>['outcome']): AgentEvent => ({
  type: 'task_report',
  outcome,
  summary: '',
  files: [],
  commands: [],
  nextSteps: [],
  durationMs: 1,
})
const end: AgentEvent = { type: 'turn_end' }

// Each row holds a name, the events in order, the expected status and the gates as tone and
// detail. Two checks of the same kind leave one gate, so a failed try followed by a passed one
// ends without a bad gate.
test.each<[string, AgentEvent[], string, string[]]>([
  ['nothing was proven', [end], 'unproven', []],
  ['all is well, and no package says so', [verify(0), end], 'unproven', ['ok npm test — exit 0']],
  [
    'a gate has failed',
    [verify(0), critic(2, 1), end],
    'failed',
    ['ok npm test — exit 0', 'bad 2 findings · 1 critical'],
  ],
  ['a gate has doubts', [critic(1, 0), end], 'unproven', ['warn 1 findings · 0 critical']],
  ['the second try has passed', [verify(1), verify(0), end], 'unproven', ['ok npm test — exit 0']],
  [
    'the run has failed',
    [verify(0), { type: 'error', message: 'x' }, end],
    'failed',
    ['ok npm test — exit 0'],
  ],
  ['the package says so', [sealed('proven'), report('completed'), end], 'proven', []],
  ['a proven run reports an error in its work', [sealed('proven'), report('error'), end], 'proven', []],
  [
    'a proven run is stopped',
    [sealed('proven'), { type: 'aborted' }, report('aborted'), end],
    'unproven',
    [],
  ],
  ['no model was reached', [{ type: 'error', message: 'x' }, report('error'), end], 'unproven', []],
  ['a proven run fails', [sealed('proven'), { type: 'error', message: 'x' }, end], 'failed', []],
  [
    'the package has doubts that no gate has',
    [verify(0), sealed('unproven'), report('completed'), end],
    'unproven',
    ['ok npm test — exit 0'],
  ],
])('the proof when %s', (_, events, status, gates) => {
  openConversation()
  receive(...events)
  const { proof, proofVisible } = useAppStore.getState()
  expect(proof.status).toBe(status)
  expect(proof.gates.map(({ tone, detail }) => `${tone} ${detail}`)).toEqual(gates)
  // Checks and verdicts count as work themselves, so a gate from them is enough to show the dock.
  expect(proofVisible).toBe(gates.length > 0)
})
