/*
 * Drives the desktop handlers as the page does, by channel name, and checks what the page is sent
 * in return. Each test gets a fresh user-data folder and a headless platform that collects agent
 * events in a shared list, while a scripted server plays the model. Starting a run answers before
 * the run has ended, so the tests poll for an event that marks the point they need and then act.
 * They cover starting, replacing and ending runs, approvals, plans, reviews and deleted
 * conversations.
 */
import { statSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { scriptedServer } from '../../../test/support/mcpServer.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { testRun } from '../../../test/support/testRun.ts'
import { gate } from '../../agent/engine/approval/gate.ts'
import { getSessionGoal } from '../../agent/engine/session/goals.ts'
import { getPermissionOverride, getSessionTaskMode } from '../../agent/engine/session/modes.ts'
import { queueLength } from '../../agent/engine/session/queue.ts'
import { getRunGates } from '../../agent/gates/runGates.ts'
import { closeAllMcpClients } from '../../agent/mcp/pool.ts'
import { writeManifest } from '../../agent/plugins/store.ts'
import { registerIpc } from '../../ipc/index.ts'
import { createHeadlessPlatform, type HeadlessPlatform } from '../../platform/headless.ts'
import { setPlatform } from '../../platform/index.ts'
import { approvalRulesPath } from '../../services/approvals/ruleFiles.ts'
import { save } from '../../services/sessions/store.ts'
import { getSettings, saveSettings } from '../../services/settings/store.ts'
import { turnWroteFiles } from '../../services/turnWrites.ts'
import { agentHandlers, endAgentWork, endPageWork } from './handlers.ts'
import { flushToPage, sendToPage } from './pageEvents.ts'
import { openWindowRun } from './windowRun.ts'

let desktop: HeadlessPlatform
let server: ModelServer | undefined
let events: AgentEvent[]

// The platform is set before the handlers are registered, because the tests look the handlers up
// on this very object. Channels other than the agent's events are not recorded.
beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  events = []
  desktop = createHeadlessPlatform()
  desktop.send = (channel, event) => {
    if (channel === 'plm:agent-event') events.push(event as AgentEvent)
  }
  setPlatform(desktop)
  registerIpc(agentHandlers)
})
// Text still held back is flushed while this test's platform is in place, so that it cannot show
// up among the events of the next test.
afterEach(async () => {
  flushToPage()
  setPlatform(createHeadlessPlatform())
  await server?.close()
})

/** As the page calls it. */
const ask = (channel: string, ...args: unknown[]) =>
  desktop.handlers.get(`plm:${channel}`)?.({ url: 'varova://bundle/index.html', topFrame: true }, ...args)

const sent = <T extends AgentEvent['type']>(type: T) =>
  events.filter((event): event is EventOf<T> => event.type === type)

/** A model that plays these turns, with the settings that lead to it. */
async function serve(...turns: Script[]) {
  server = await startModelServer(turns)
  saveSettings({ ...DEFAULT_SETTINGS, providers: { custom: { baseUrl: server.url } } })
  // The session and workspace are fixed once for each call of serve, so successive messages belong
  // to the same conversation.
  const request = { sessionId: crypto.randomUUID(), workspace: tempFolder(), model: 'custom/scripted-model' }
  return (text: string) => ask('agent:run', { ...request, text })
}

// The pieces come 1 ms apart on a fake clock, 5000 ms in all, which allows 313 pushes (5000 / 16
// rounded up).
test('text is pushed every 16 ms at most, whole and in order, and before whatever follows it', () => {
  vi.useFakeTimers()
  for (let n = 0; n < 5000; n++) {
    sendToPage({ type: 'text_delta', text: `${n} ` })
    vi.advanceTimersByTime(1)
  }
  sendToPage({ type: 'think_delta', text: 'Hm.' })
  sendToPage({ type: 'turn_end' })
  const texts = sent('text_delta')
  expect(texts.length).toBeLessThanOrEqual(Math.ceil(5000 / 16))
  expect(texts.map(({ text }) => text).join('')).toBe(
    Array.from({ length: 5000 }, (_, n) => `${n} `).join(''),
  )
  // The last pieces of text may still be waiting for their turn when the thought arrives. They
  // have to go out ahead of it, or the page would show the two in the wrong order.
  expect(events.slice(-3).map(({ type }) => type)).toEqual(['text_delta', 'think_delta', 'turn_end'])
})

// A limit under 5 seconds is raised to 5000, one that is no number gives way to 45,000, and
// 120,000 is taken as it is.
test.each([
  ['1000', 5000],
  ['word', 45_000],
  ['120000', 120_000],
])('with a limit of %s ms a question waits for %i ms', (limit, ms) => {
  vi.stubEnv('VAROVA_DECISION_TIMEOUT_MS', limit)
  const play = vi.fn()
  openWindowRun(play)
  expect(play).toHaveBeenCalledWith(expect.objectContaining({ waitMs: ms }))
})

// The scripted model says one word and then hangs, which keeps the run at work while the bad
// request comes in.
test('a request beyond repair is answered, and the run that is at work goes on', async () => {
  const run = await serve(turn.silence('Working'))
  await run('hi')
  await expect.poll(() => sent('text_delta')).toHaveLength(1)
  await ask('agent:run', null)
  expect(sent('error')).toMatchObject([
    { code: 'NO_PARAMS', message: expect.stringContaining('Run not started') },
  ])
  // The refusal must not touch the run. That the abort below still brings an "aborted" event
  // proves it was alive until then.
  expect(sent('aborted')).toEqual([])
  await ask('agent:abort')
  await expect
    .poll(() => events.slice(-3).map(({ type }) => type))
    .toEqual(['aborted', 'task_report', 'turn_end'])
})

// The first run is stopped at a question that nobody answers, so it is certain to be unfinished
// when the second starts.
test('a new run takes the place of the old one, of which nothing more is heard', async () => {
  const run = await serve(
    turn.tool('run_command', { command: 'ls' }, { text: 'First.' }),
    turn.text('Second.'),
  )
  await run('one')
  await expect.poll(() => sent('approval_request')).toHaveLength(1)
  const before = events.length
  await run('two')
  await expect.poll(() => sent('turn_end')).toHaveLength(1)
  // The count taken before the second message marks its place in the list: the very next event
  // must be the start of the new run, with nothing from the old one in between.
  expect(events[before]).toMatchObject({ kind: 'run_start' })
  expect(sent('aborted')).toEqual([])
  // A single report, that of the second run, shows that the replaced run ended unheard.
  expect(sent('task_report')).toMatchObject([{ outcome: 'completed', summary: 'Second.' }])
})

// The two plugins differ in their id and in being enabled, so what the model is offered can be
// traced to that switch.
test('a run is offered the tools that enabled plugins bring', async () => {
  const notes = scriptedServer(
    ({ method }, { answer }) => method === 'tools/list' && answer({ tools: [{ name: 'add' }] }),
    { id: 'notes', name: 'notes' },
  )
  const plugin = { name: 'P', version: '1', prompts: [], mcpServers: [notes] }
  await writeManifest('on', { ...plugin, id: 'on', enabled: true })
  await writeManifest('off', { ...plugin, id: 'off', enabled: false })
  await serve(turn.text('Done.'))
  // The empty list matters: the handler adds the servers of plugins to a list that is there, and
  // adds none when the request has no list.
  const request = { workspace: tempFolder(), model: 'custom/scripted-model', mcpServers: [], text: 'hi' }
  await ask('agent:run', request)
  await expect.poll(() => sent('turn_end')).toHaveLength(1)
  const asked = JSON.stringify(server?.requests[0])
  expect(asked).toContain('plugin__on__notes')
  expect(asked).not.toContain('plugin__off')
  // The clients opened for the plugin outlive the run, so the test closes them itself.
  await closeAllMcpClients()
})

test('a page that has gone leaves no run behind, and the next one hears nothing of it', async () => {
  const run = await serve(turn.silence('Working'), turn.text('Second.'))
  await run('one')
  await expect.poll(() => sent('text_delta')).toHaveLength(1)
  // This text is still held for the page when the page goes. It has to be dropped, so the flush
  // after it finds nothing to send.
  sendToPage({ type: 'text_delta', text: 'late' })
  endPageWork()
  flushToPage()
  // Waiting for the work to end gives the old run every chance to speak before the silence is
  // checked.
  await endAgentWork()
  expect(sent('text_delta')).toHaveLength(1)
  expect(sent('turn_end')).toEqual([])
  await run('two')
  await expect.poll(() => sent('task_report')).toMatchObject([{ summary: 'Second.' }])
})

// The first session answers "always", which stores a rule for "npm install" as such and not for
// one package. That is why the other package passes in the next session.
test('a rule that is revoked on the page no longer holds in the open session', async () => {
  const install = (what: string) => ({
    kind: 'command' as const,
    title: 'Run command',
    detail: '',
    payload: { command: `npm install ${what}` },
  })
  const decide = async (requestId: string) => ({ requestId, action: 'always' as const })
  const first = testRun({ workspace: tempFolder(), decide })
  expect(await gate(first.run, install('left-pad'))).toBe(true)
  // The file of rules may be read and written by its owner alone.
  expect(statSync(approvalRulesPath()).mode & 0o777).toBe(0o600)

  const { workspace, params } = first.run
  // This run has no answer of its own to give, so the gate can open just through the stored rule.
  const next = testRun({ workspace, params })
  expect(await gate(next.run, install('other'))).toBe(true)
  expect(await ask('approvals:revoke', workspace, 'cmd:npm install')).toBe(1)
  expect(await gate(next.run, install('other'))).toBe(false)
  // One question in all: the call before the revocation passed unasked, and the call after it had
  // to ask.
  expect(next.events).toMatchObject([{ type: 'approval_request' }])
})

/** What the program knows of a session, as its parts are asked for it. */
const knownOf = (sessionId: string) => ({
  goal: getSessionGoal(sessionId).goal,
  taskMode: getSessionTaskMode(sessionId),
  override: getPermissionOverride(sessionId),
  queued: queueLength(sessionId),
  gates: getRunGates(sessionId) !== null,
  hasWritten: turnWroteFiles(sessionId),
})

// The first turn writes a file and the second hangs, so the conversation has something to forget
// and a run to end.
test('a deleted conversation ends its run, and nothing knows it any more', async () => {
  await serve(turn.tool('write_file', { path: 'a.txt', content: 'a' }), turn.silence('Working'))
  const sessionId = crypto.randomUUID()
  const approve = () => ask('agent:plan-approve', sessionId, 'auto')
  await save({ id: sessionId })
  // The approval comes before the run, so that the override is in place when the model asks to
  // write.
  await approve()
  await ask('agent:run', {
    sessionId,
    workspace: tempFolder(),
    model: 'custom/scripted-model',
    text: 'Write it',
  })
  await expect.poll(() => sent('text_delta')).toHaveLength(1)
  await approve()
  await ask('agent:task-mode', sessionId, 'review')
  await ask('goal:set', sessionId, 'Ship it')
  // Checks that each store really holds something first; otherwise the comparison after the
  // deletion would prove nothing.
  expect(knownOf(sessionId)).toEqual({
    goal: 'Ship it',
    taskMode: 'review',
    override: 'autoEdit',
    queued: 1,
    gates: true,
    hasWritten: true,
  })

  expect(await ask('sessions:delete', sessionId)).toBe(true)
  // The deletion answers before the run has wound down, and the session is forgotten after that,
  // hence the poll. An id that was never used supplies the values of an unknown session.
  await expect.poll(() => knownOf(sessionId)).toEqual(knownOf('never seen'))
  // The run is replaced before it is stopped, so the page hears no end of it.
  expect(sent('turn_end')).toEqual([])
})

test('an approved plan ends the "plan" task mode, and the page is told', async () => {
  const sessionId = crypto.randomUUID()
  expect(await ask('agent:task-mode', sessionId, 'plan')).toEqual({ ok: true, taskMode: 'plan' })
  // An unknown choice is read as "revise", which leaves the task mode alone. The list of events at
  // the end holds one entry, so that step sent nothing.
  expect(await ask('agent:plan-approve', sessionId, 'maybe')).toEqual({ ok: true, choice: 'revise' })
  expect(await ask('agent:plan-approve', sessionId, 'auto')).toEqual({ ok: true, choice: 'auto' })
  expect(events).toEqual([{ type: 'task_mode', taskMode: 'build' }])
})

test('a review on request reads the workspace of the conversation with the model that is chosen now', async () => {
  await serve(turn.text('[{"severity":"nit","file":"a.js","note":"odd name"}]'))
  saveSettings({ ...getSettings(), model: { provider: 'custom', model: 'scripted-model' } })
  // A conversation that was never saved has no workspace to review, and the handler answers with a
  // failure instead of throwing.
  expect(await ask('agent:review-run', 'unknown')).toMatchObject({ ok: false, findings: [] })

  const { root, put } = gitRepo({ 'a.js': 'one' })
  // The file has to differ from the version in the repository, or there would be no changes for
  // the model to read.
  put({ 'a.js': 'two' })
  const { id } = await save({ id: 'reviewed', workspace: root, messages: [] })
  const findings = [{ severity: 'nit', file: 'a.js', note: 'odd name' }]
  expect(await ask('agent:review-run', id)).toEqual({ ok: true, findings, summary: '1 finding: 1 nit.' })
  // The page is told once: the failed attempt above sent no findings.
  expect(sent('review_findings')).toMatchObject([{ findings }])
})
