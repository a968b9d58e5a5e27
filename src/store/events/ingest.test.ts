/*
 * Drives the page's real store with agent events and checks what the user would see: rows, toasts,
 * reports, previews and saved conversations. The bridge is replaced by a fake that answers with
 * set values and records its calls. Most tests send a message, let events arrive through
 * `receive`, and compare the result. Those about timing use fake timers and hand events straight
 * to `ingestAgentEvent`, so that text can still be waiting for its frame when something else
 * happens.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { openConversation, plainRows, receive, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../appStore.ts'

/**
 * A function and not a snapshot: each `store()` reads the state as it is at that moment.
 */
const store = useAppStore.getState
const toasts = () => useToasts.getState().map(({ title }) => title)

const say = (text: string): AgentEvent => ({ type: 'text_delta', text })
const think = (text: string): AgentEvent => ({ type: 'think_delta', text })
const notice = (text: string, kind = 'info'): AgentEvent => ({ type: 'sys_notice', kind, text })
/**
 * `call` and `result` share the id `c1`, by which the result finds the name of its tool.
 */
const call: AgentEvent = { type: 'tool_start', toolCallId: 'c1', name: 'read_file', args: { path: 'a' } }
const result: AgentEvent = { type: 'tool_result', toolCallId: 'c1', ok: true, output: 'text' }
const usage = { inputTokens: 100, outputTokens: 20, costUsd: 0.001 }
const end: AgentEvent = { type: 'turn_end' }
const report: AgentEvent = {
  type: 'task_report',
  outcome: 'completed',
  summary: 'Page written.',
  files: ['site/index.html'],
  commands: [],
  nextSteps: [],
  durationMs: 12_345,
}
/**
 * Overrides only outcome and summary, so it still lists a file, as the finished report does.
 */
const failure: AgentEvent = { ...report, outcome: 'error', summary: 'Something odd' }

beforeEach(() => openConversation())

test('what a provider wants back stays with the call, untouched', () => {
  const kept = {
    by: 'anthropic|x',
    parts: [{ own: { signature: 'sk-0123456789abcdef\ud800' } }, { call: 'c1' }],
  }
  receive({ ...call, kept } as AgentEvent, result, end)
  // The second row is the result, which carries nothing of the kind.
  expect(rows().map((row) => row.kept)).toEqual([kept, undefined])
  expect(rows()[0]?.content).toBe('{"path":"a"}')
})

test('each reply names the model that said it, whatever the user has chosen for the next run', async () => {
  await store().sendMessage('Hi')
  // The choice changes while the run is under way. The first reply must still have the old name,
  // and only `answering` changes it for the second.
  store().updateSettings({ model: { provider: 'xai', model: 'next' } })
  const call: AgentEvent = { type: 'tool_start', toolCallId: 'c1', name: 'read_file', args: {} }
  receive(say('One.'), call, { type: 'answering', provider: 'deepseek', model: 'other' }, say('Two.'), end)
  const replies = rows().filter(({ role, kind }) => role === 'assistant' && kind === 'text')
  expect(replies.map(({ model }) => model)).toEqual(['anthropic/claude-sonnet-5.5', 'deepseek/other'])
})

test('a run becomes a question, a reply, a call with its result, and a reply', async () => {
  // The preview needs an address to open; without this answer the last steps of the run would have
  // none.
  fakeBridge.answer({ previewStaticStart: () => ({ ok: true, url: 'http://localhost:1' }) })
  await store().sendMessage('Write a page')
  receive(
    think('plan'),
    say('Hel'),
    say('lo'),
    { type: 'tool_start', toolCallId: 'c1', name: 'write_file', args: { path: 'site/index.html' } },
    { type: 'tool_result', toolCallId: 'c1', ok: true, output: 'written' },
    say('Done.\n\nGOAL_COMPLETE'),
    { type: 'message_end', usage, stopReason: 'end_turn', thinkMs: 1200 },
    report,
    end,
  )
  const speaker = 'anthropic/claude-sonnet-5.5'
  // Reasoning and both pieces of text share one row. The goal marker is gone together with the
  // blank line before it, and usage and thinking time go to the last reply alone.
  expect(plainRows()).toEqual([
    { role: 'user', kind: 'text', content: 'Write a page' },
    { role: 'assistant', kind: 'text', model: speaker, thinking: 'plan', content: 'Hello', streaming: false },
    {
      role: 'tool',
      kind: 'tool_call',
      toolCallId: 'c1',
      toolName: 'write_file',
      content: '{"path":"site/index.html"}',
    },
    {
      role: 'tool',
      kind: 'tool_result',
      toolCallId: 'c1',
      toolName: 'write_file',
      content: 'written',
      resultOk: true,
    },
    {
      role: 'assistant',
      kind: 'text',
      model: speaker,
      content: 'Done.',
      streaming: false,
      usage,
      thinkMs: 1200,
    },
  ])
  // 12,345 ms are shown as 12.3s, and the one file is counted.
  expect(toasts()).toEqual(['Task finished: Page written. · 1 file · 12.3s'])
  // The folder served is that of `site/index.html`, put below the workspace `/w`.
  expect(fakeBridge.calls('previewStaticStart')).toEqual([['/w/site']])
  expect(store()).toMatchObject({ running: false, continueHint: null, sessionUsage: usage })
})

// Each sequence, and the rows that it gives: who speaks, and what.
test.each<[string, AgentEvent[], string[]]>([
  ['a notice does not split text', [say('a'), notice('n'), say('b')], ['assistant ab', 'notice n']],
  [
    'a notice splits reasoning',
    [think('a'), notice('n'), think('b')],
    ['assistant <a>', 'notice n', 'assistant <b>'],
  ],
  [
    'text after a call is a new reply',
    [say('a'), call, result, say('b')],
    ['assistant a', 'tool_call {"path":"a"}', 'tool_result text', 'assistant b'],
  ],
  [
    'a notice is said once',
    [notice('n'), notice('m'), notice(' n '), notice('n', 'mode')],
    ['notice n', 'notice m', 'notice n'],
  ],
  [
    'a steer stands below what was said before it',
    [say('a'), { type: 'steer_injected', text: 's' }, say('b')],
    ['assistant a', 'steer s', 'assistant b'],
  ],
  [
    'a card keeps the members that its event has',
    [{ type: 'red_green', compliant: false, reason: 'r' }],
    ['red-green {"compliant":false,"reason":"r"}'],
  ],
  [
    'a subagent has one row',
    [1, 2].map((done) => ({ type: 'subagent_progress', id: 'x', label: 'l', done, total: 2 })),
    ['subagent {"id":"x","label":"l","done":2,"total":2}'],
  ],
  [
    'the summary of a compaction stands first',
    [say('a'), { type: 'compaction_done', summary: 's' }, say('b')],
    ['user [Compacted context]\ns', 'assistant a', 'assistant b'],
  ],
  [
    'events without a row leave none',
    [{ type: 'heartbeat', phase: 'streaming' }, { type: 'todo', todos: [] }, end],
    [],
  ],
])('%s', (_, events, expected) => {
  // Each case starts from an empty conversation, so the rows compared are those of its events
  // alone.
  receive(...events.flatMap((event) => [event]))
  const shown = rows().map(({ role, kind, model, content, thinking }) => {
    // A model's name holds a slash and is shown as the role; a tag such as `notice` or `steer`
    // holds none and is shown itself. Rows that aren't text show their kind, and reasoning stands
    // in angle brackets.
    const speaker = kind === 'text' ? (model?.includes('/') ? role : (model ?? role)) : kind
    return `${speaker} ${thinking ? `<${thinking}>` : ''}${content}`
  })
  expect(shown).toEqual(expected)
})

// A marker at the end goes with its line break. One in the middle loses the marker and the rest of
// its line, while indentation and breaks stay. A longer word that merely begins like it is left
// alone.
test.each([
  ['Done.\nGOAL_COMPLETE', 'Done.'],
  ['a\n  GOAL_COMPLETE: yes\nb', 'a\n  \nb'],
  ['GOAL_COMPLETED it\n', 'GOAL_COMPLETED it\n'],
])('the goal marker in %j', (text, left) => {
  receive(say(text), { type: 'message_end', usage, stopReason: 'end_turn' })
  expect(rows()[0]?.content).toBe(left)
})

test('what a later call has used never takes the place of what an answer has cost', async () => {
  // The second call fails before it says anything, so its usage has no reply of its own to go to.
  const failed = { inputTokens: 7, outputTokens: 0, costUsd: 0 }
  await store().sendMessage('First')
  receive(say('Answer'), { type: 'message_end', usage, stopReason: 'end_turn' }, end)
  await store().sendMessage('Second')
  receive({ type: 'message_end', usage: failed, stopReason: 'error' })
  // The four rows are question, answer, question, and a row made for the failed call. Had usage
  // gone to the last reply, the 100 tokens of the first answer would be lost.
  expect(rows().map((row) => row.usage)).toEqual([undefined, usage, undefined, failed])
})

test('usage without a reply goes to the last one, or to a row of its own', () => {
  receive({ type: 'message_end', usage, stopReason: 'end_turn' })
  expect(plainRows()).toEqual([{ role: 'assistant', kind: 'text', content: '', usage }])
  // Usage of nothing counts as the last turn's, but must not wipe out what the row and the
  // session's sum already hold.
  const none = { inputTokens: 0, outputTokens: 0, costUsd: 0 }
  receive({ type: 'message_end', usage: none, stopReason: 'end_turn' })
  expect(rows()[0]?.usage).toEqual(usage)
  expect(store()).toMatchObject({ lastTurnUsage: none, sessionUsage: { inputTokens: 100 } })
  // 100 tokens in and 20 out make 120. No message was sent, so no run is counted.
  expect(store().settings.usageLog).toMatchObject([{ runs: 0, tokens: 120, costUsd: 0.001 }])
})

test('thousands of deltas change the store once a frame, and all text arrives in order', () => {
  vi.useFakeTimers()
  const changed = vi.fn()
  const stop = useAppStore.subscribe(changed)
  const text = Array.from({ length: 2000 }, (_, at) => `${at} `)
  // 2000 deltas half a millisecond apart take 1000 ms. At 16 ms a frame that makes 62.5 frames,
  // hence the limit of 63 changes.
  for (const one of text) {
    store().ingestAgentEvent(say(one))
    vi.advanceTimersByTime(0.5)
  }
  // Lets the last frame come, so that no text is still waiting when the rows are compared.
  vi.advanceTimersByTime(100)
  stop()
  expect(changed.mock.calls.length).toBeLessThanOrEqual(63)
  expect(rows()[0]?.content).toBe(text.join(''))
})

test('a hidden window, which draws no frames, shows the text all the same', () => {
  vi.useFakeTimers()
  // This stub never calls back, as in a window that isn't drawn. The text can only arrive by way
  // of a timer.
  vi.stubGlobal('requestAnimationFrame', () => 1)
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  store().ingestAgentEvent(say('a'))
  vi.advanceTimersByTime(32)
  expect(rows()[0]?.content).toBe('a')
})

test('a failed run has one report and one toast, and can be continued', async () => {
  await store().sendMessage('Add tests')
  // The error alone ends the run with a partial report, but shows no toast, because the engine's
  // own report may still follow.
  receive({ type: 'error', message: 'fetch failed' })
  expect(store()).toMatchObject({ running: false, lastTaskReport: { partial: true } })
  expect(toasts()).toEqual([])
  receive(failure, end)
  // A second report and a second end come too late and must not bring another toast.
  receive({ ...failure, summary: 'late' }, end)
  // The text comes from the earlier `fetch failed`; the report's own summary, `Something odd`,
  // isn't what the user reads.
  expect(toasts()).toEqual([expect.stringMatching(/^Run failed: The provider is unavailable/)])
  expect(store().continueHint).toEqual({ task: 'Add tests', reason: 'error' })
})

test('the summary of a compaction is the word of the engine, not of the user', async () => {
  await store().sendMessage('Task')
  receive({ type: 'compaction_done', summary: 's' }, end)
  // Both rows have the role `user`, so only `from` tells them apart. The summary stands first
  // although it came later.
  expect(rows().map(({ role, from }) => `${role} of the ${from}`)).toEqual([
    'user of the engine',
    'user of the user',
  ])
})

test('a failure stands in the conversation, and its toast and report are in the language of the page', async () => {
  await store().sendMessage('Add tests')
  // The language changes after the message was sent, so toast and report must go by the setting at
  // the time of the event.
  useAppStore.setState((s) => ({ settings: { ...s.settings, language: 'ar' } }))
  const message = 'Invalid API key (401). Check Settings → AI providers.'
  receive({ type: 'error', message, code: 'invalid_key' }, { ...failure, summary: message }, end)
  // The row keeps the message word for word, with its code beside it; only report and toast are
  // translated.
  expect(rows().at(-1)).toMatchObject({ model: 'error', content: message, code: 'invalid_key' })
  expect(store().lastTaskReport?.summary).toMatch(/^المزوّد رفض بيانات الاعتماد/)
  expect(toasts()).toEqual([expect.stringContaining('المزوّد رفض بيانات الاعتماد')])
})

// Each case gives the events before the end, the reason for offering to continue, and the outcome.
// `max_tokens` shows that a run can be completed and still be cut short. After `aborted`, the
// later report doesn't change the outcome.
test.each<[string, AgentEvent[], string | undefined, string]>([
  ['completed', [{ ...report, stopReason: 'end_turn' }], undefined, 'completed'],
  ['cut short', [{ ...report, stopReason: 'max_tokens' }], 'truncated', 'completed'],
  ['aborted', [{ type: 'aborted' }, report], 'error', 'aborted'],
  ['failed without a report', [{ type: 'error', message: 'x' }], 'error', 'error'],
  ['ended without a word', [], undefined, 'completed'],
])('a run that %s', async (_, events, reason, outcome) => {
  await store().sendMessage('Task')
  receive(...events, end)
  // However the run ends, with or without a report, there is exactly one toast.
  expect(toasts()).toHaveLength(1)
  expect(store().lastTaskReport?.outcome).toBe(outcome)
  expect(store().continueHint?.reason).toBe(reason)
})

test('after the end of a run only that is heard which comes between runs', async () => {
  await store().sendMessage('Task')
  receive(end)
  // Kept for comparison: the late text and the late notice must leave the conversation equal to
  // this.
  const before = store().session
  receive(say('late'), notice('late'), { type: 'wiki_stage', stage: 'scan', detail: '' })
  // The empty detail leaves only the stage in the notice.
  expect(store()).toMatchObject({ session: before, notice: 'Wiki: scan' })
  // A review may arrive between runs, so its card is added though no run is at work.
  receive({ type: 'review_findings', findings: [], summary: 's' })
  expect(rows().at(-1)?.model).toBe('review-findings')
  // Sending a message opens a new run, and text is heard again.
  await store().sendMessage('Next')
  receive(say('heard'))
  expect(rows().at(-1)?.content).toBe('heard')
})

test('a new conversation stays empty whatever the old run still sends, and the old one is saved whole', async () => {
  await store().sendMessage('Task')
  receive(say('half a rep'))
  // Handed in without `receive`, so these two letters may still wait for a frame when the new
  // conversation begins. They must be in the saved one all the same.
  store().ingestAgentEvent(say('ly'))
  await store().newSession()
  expect(fakeBridge.calls('saveSession').at(-1)?.[0].messages.at(-1)?.content).toBe('half a reply')
  expect(fakeBridge.calls('agentAbort')).toHaveLength(1)
  // Among these is a review, which would be heard between runs. Here it belongs to the old run and
  // must not reach the new conversation.
  receive(
    say('!'),
    call,
    { type: 'review_findings', findings: [], summary: '' },
    { type: 'aborted' },
    report,
    end,
  )
  expect(rows()).toEqual([])
  expect(toasts()).toEqual([])
})

test('a run that never pauses is on the disk every second, with the mark of a run at work until its end', async () => {
  vi.useFakeTimers()
  await store().sendMessage('Task')
  const saved = () => fakeBridge.calls('saveSession').map(([record]) => record)
  // The first save comes with the question, before any reply.
  expect(saved()).toMatchObject([{ atWork: true, messages: [{ content: 'Task' }] }])
  // 30 letters, one every 100 ms, make three seconds without a pause. A save that waited for
  // silence would never come.
  for (let at = 0; at < 30; at += 1) {
    receive(say('x'))
    await vi.advanceTimersByTimeAsync(100)
  }
  // The first save has no reply yet, hence undefined; the others follow a second apart, with ten
  // letters more each time.
  expect(saved().map(({ messages }) => messages[1]?.content.length)).toEqual([undefined, 10, 20, 30])
  receive(end)
  await vi.advanceTimersByTimeAsync(1000)
  // The mark must be absent and not merely false, which is why the property itself is looked for.
  expect(saved().at(-1)).not.toHaveProperty('atWork')
})

test('the end of a run is never lost on a bad event', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  await store().sendMessage('Task')
  // `commands` should be a list, and the number makes the handling fail. No `turn_end` follows, so
  // the run has to come to rest on this event alone.
  receive({ ...report, commands: 7 } as unknown as AgentEvent)
  expect(log).toHaveBeenCalled()
  expect(store()).toMatchObject({ running: false, lastTaskReport: { outcome: 'completed' } })
  expect(toasts()).toHaveLength(1)
})

// Title, steps and risks are taken as given when the event has them, and are otherwise read from
// the text. Numbered and dashed lines become steps, and a list without a heading gets a standard
// title. In the Markdown case the marks are removed, and neither the indented line nor the one
// under `Risks:` becomes a step.
test.each<[string, AgentEvent, unknown]>([
  [
    'its own parts',
    { type: 'plan_ready', sessionId: 's1', plan: 'p', title: 'T', steps: ['a'], risks: ['r'] },
    { title: 'T', steps: ['a'], risks: ['r'] },
  ],
  [
    'a text with a heading',
    { type: 'plan_ready', sessionId: 's1', plan: 'Plan\n\n1. one\n- two' },
    { title: 'Plan', steps: ['one', 'two'], risks: [] },
  ],
  [
    'steps alone',
    { type: 'plan_ready', sessionId: 's1', plan: '1. one\n2. two' },
    { title: 'Implementation plan', steps: ['one', 'two'], risks: [] },
  ],
  [
    'an answer in Markdown',
    {
      type: 'plan_ready',
      sessionId: 's1',
      plan: '## The **login**\n\nIn short:\n1. Write `a.ts`\n   - with care\n2. Test it\n\nRisks:\n- none',
    },
    { title: 'The login', steps: ['Write a.ts', 'Test it'] },
  ],
  [
    'a single line',
    { type: 'plan_ready', sessionId: 's1', plan: 'Do it' },
    { title: 'Do it', steps: ['Do it'], risks: [] },
  ],
])('a plan from %s', (_, event, proposal) => {
  receive(event)
  expect(store().planProposal).toMatchObject(proposal as object)
  // Whatever the form of the plan, the conversation gets one note.
  expect(plainRows()).toMatchObject([{ model: 'plan-note' }])
})

test('the queue shows the messages that the engine has not taken', () => {
  useAppStore.setState({ queuedItems: ['a', 'b', 'c'], queuedCount: 3 })
  // Two of three messages have been taken, the oldest first, so `c` is left.
  receive({ type: 'queued_count', n: 1 })
  expect(store()).toMatchObject({ queuedItems: ['c'], queuedCount: 1 })
  // A negative count is ignored, and the queue stays as it was.
  receive({ type: 'queued_count', n: -1 })
  expect(store().queuedItems).toEqual(['c'])
  receive({ type: 'queued_count', n: 0 })
  expect(store()).toMatchObject({ queuedItems: [], queuedCount: 0 })
})

test.each([
  ['write_file', 2],
  ['run_command', 1],
  ['mcp__filesystem__write_file', 1],
  ['task', 1],
  ['read_file', 0],
])('a run that has called %s has the files read anew %i times', async (name, times) => {
  fakeBridge.answer({ readDir: () => null, gitStatus: () => null })
  useAppStore.setState({ workspace: '/w' })
  receive({ ...call, name } as AgentEvent, result)
  // Waits until a reading of the tree that the result has started is over, before the run ends.
  await vi.waitFor(() => expect(store().treeLoading).toBe(false))
  receive(end)
  // `write_file` has the folder read twice, once for its result and once at the end of the run;
  // `read_file` changes nothing and causes no reading.
  expect(fakeBridge.calls('readDir')).toHaveLength(times)
})

test('a preview that the user has closed opens only for an address', () => {
  fakeBridge.answer({ previewStatus: () => null })
  const hint = { kind: 'static', dir: '/w/site/' } as const
  // The event is for another workspace, so even an address opens nothing.
  receive({ type: 'preview_open', ws: '/other', url: 'http://localhost:1' })
  expect(store().previewOpen).toBe(false)
  receive({ type: 'preview_open', ws: '/w', previewHint: hint })
  expect(store()).toMatchObject({ previewOpen: true, previewAuto: { seq: 1, dir: '/w/site/', ws: '/w' } })
  // The same folder with another case and no slash at the end. It counts as the one already shown,
  // so `seq` stays 1.
  receive({ type: 'preview_open', ws: '/w', previewHint: { ...hint, dir: '/W/site' } })
  expect(store().previewAuto?.seq).toBe(1)
  // From here on the user has closed the preview: a mere hint leaves it closed, and only an
  // address opens it again.
  store().setPreviewOpen(false)
  receive({ type: 'preview_open', ws: '/w', previewHint: hint })
  expect(store().previewOpen).toBe(false)
  receive({ type: 'preview_open', ws: '/w', url: 'http://localhost:1' })
  expect(store()).toMatchObject({ previewOpen: true, previewUrl: 'http://localhost:1' })
  // It comes forward, also from behind the agent's browser.
  expect(store().previewAuto).toMatchObject({ seq: 2, isServed: true })
})
