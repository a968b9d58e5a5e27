/*
 * Plays whole runs against a scripted model server and checks what is left on the disk, in the
 * list of runs and in the message queue. A test first scripts the model's turns with `serve`, then
 * starts a run, steps in while it is at work and waits for its end before reading the stored
 * conversation. The runs started in one test still stand in `outsideRuns` in the next, so the
 * tests look at its newest entry only. For the same reason each test lets its runs end: `liveRuns`
 * is shared too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { queueLength } from '../../agent/engine/session/queue.ts'
import { list, load, remove, save } from '../../services/sessions/store.ts'
import { saveSettings } from '../../services/settings/store.ts'
import { takeOver } from './keptRun.ts'
import { endRuns, liveRuns, type RunWatcher, watchRuns } from './liveRuns.ts'
import { activeOutsideRun, outsideRuns, sendToRun, startOutsideRun } from './start.ts'

let server: ModelServer | undefined
let folder: string

beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  folder = tempFolder()
})
afterEach(async () => {
  await server?.close()
})

async function serve(...turns: Script[]): Promise<void> {
  server = await startModelServer(turns)
  // A run takes its model from the settings at its start, so they must be saved before it, and the
  // address is known only once the server is up.
  saveSettings({
    ...DEFAULT_SETTINGS,
    providers: { custom: { baseUrl: server.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
}

const saidIn = async (id: string) => (await load(id))?.messages.map(({ content }) => content)

test('a run from outside is a conversation in the list, whose cards somebody else may answer', async () => {
  await serve(turn.tool('write_file', { path: 'a.txt', content: 'A' }), turn.text('Done.'))
  const heard: AgentEvent[] = []
  const stop = watchRuns({ heard: (_, event) => heard.push(event) })
  const { run } = startOutsideRun('Write a', folder)
  expect(activeOutsideRun()?.run).toBe(run)
  await expect.poll(() => run.cards).toMatchObject([{ kind: 'write' }])
  const [card] = run.cards
  const decision = { requestId: card?.requestId ?? '', action: 'allow' } as const
  // The calls run from left to right: the first settles the card and removes it, so the second
  // finds nobody waiting.
  expect([run.answer(decision), run.answer(decision), run.cards]).toEqual([true, false, []])
  await run.end
  stop()
  expect([liveRuns(), activeOutsideRun()]).toEqual([[], undefined])
  expect(heard.at(-1)).toEqual({ type: 'turn_end' })
  expect(await list()).toMatchObject([{ id: run.sessionId, title: 'Write a', workspace: folder }])
  expect(await saidIn(run.sessionId)).toEqual([
    'Write a',
    expect.stringContaining('a.txt'),
    expect.stringContaining('a.txt'),
    'Done.',
  ])
  // Whatever learns from it begins with its end.
  await expect.poll(() => server?.lessons).not.toEqual([])
})

test('what the user has changed in the list meanwhile stays, and a deleted conversation stays away', async () => {
  await serve(turn.silence('Working'), turn.silence('Working'))
  const kept = startOutsideRun('One', folder).run
  const gone = startOutsideRun('Two', folder).run
  // Both must have had their first save. Until then a missing record counts as new, and the last
  // write would bring the deleted one back.
  await expect.poll(async () => (await list()).length).toBe(2)
  const stored = await load(kept.sessionId)
  await save({ ...stored, title: 'Mine' })
  await remove(gone.sessionId)
  for (const run of [kept, gone]) run.stop()
  // The last write belongs to `end`. It keeps the stored title over the heading's, and skips a
  // record that is gone.
  await Promise.all([kept.end, gone.end])
  expect(await list()).toMatchObject([{ title: 'Mine' }])
})

test('a message that the run has not read any more begins the next one in its conversation', async () => {
  let last = () => {}
  const pause = new Promise<void>((resolve) => {
    last = resolve
  })
  // The first answer is held back until the watcher is in place.
  await serve(() => pause.then(() => turn.text('First.')), turn.text('Second.'))
  const { run } = startOutsideRun('One', folder)
  // Once the next run is at work, `liveRuns()[0]` is another one, so its own report sends nothing.
  const watcher: RunWatcher = {
    // The words of the last turn are there: no other will follow in this run.
    heard: (_, { type }) => type === 'task_report' && run === liveRuns()[0] && sendToRun(run, 'Two'),
  }
  const stop = watchRuns(watcher)
  last()
  await expect.poll(() => outsideRuns().at(-1)?.run === run).toBe(false)
  stop()
  const next = outsideRuns().at(-1)
  await next?.run.end
  expect(next?.run.sessionId).toBe(run.sessionId)
  // 'Two' stands there once: a run that was not stopped leaves it out of its rows, and the next
  // begins with it as its task.
  expect(await saidIn(run.sessionId)).toEqual(['One', 'First.', 'Two', 'Second.'])
})

test('whoever stops a run stops it for good: a message that still waits stands in the conversation', async () => {
  await serve(turn.silence('Working'), turn.text('Again.'))
  const { run } = startOutsideRun('One', folder)
  await expect.poll(() => run.events).toContainEqual({ type: 'text_delta', text: 'Working' })
  sendToRun(run, 'Two')
  await endRuns()
  await expect.poll(() => saidIn(run.sessionId)).toEqual(['One', 'Working', 'Two'])
  // One request only: the turn 'Again.' was never asked for.
  expect([activeOutsideRun(), server?.requests.length]).toEqual([undefined, 1])
})

test('the window takes a run over with its cards, and writes the conversation from then on', async () => {
  await serve(turn.tool('write_file', { path: 'a.txt', content: 'A' }, { text: 'Look:' }), turn.text('Done.'))
  const { run } = startOutsideRun('Write a', folder)
  await expect.poll(() => run.cards).toHaveLength(1)
  sendToRun(run, 'And b')
  const heard: AgentEvent[] = []
  const taken = takeOver(run.sessionId, {
    from: 'window',
    waitMs: 45_000,
    send: (event) => heard.push(event),
  })
  expect(taken?.rows.map(({ content }) => content).slice(0, 2)).toEqual(['Write a', 'Look:'])
  // The waiting message becomes a row only during the takeover, after the read rows were counted,
  // so its id is the first unread.
  expect(taken?.rows.at(-1)).toMatchObject({ id: taken?.unread[0], content: 'And b' })
  expect([run.from, heard]).toMatchObject(['window', [{ type: 'approval_request' }]])
  expect(takeOver(run.sessionId, { from: 'window', waitMs: 0, send() {} })).toBeNull()
  run.stop()
  await run.end
  expect((await saidIn(run.sessionId))?.includes('Done.')).toBe(false)
  // What nobody has read is left for the window's next run.
  expect([outsideRuns().at(-1)?.run, queueLength(run.sessionId)]).toEqual([run, 1])
})
