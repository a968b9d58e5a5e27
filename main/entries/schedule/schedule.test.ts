/*
 * Checks the schedule from its handlers down to the stored file, with a scripted model server in
 * place of a real model and temporary folders for the user data and the workspace. The tests of
 * due times and watched files call their functions directly with fixed times; the others add a
 * job, start it and wait for its end. The service is started before each test and shut down after
 * it, so jobs and events don't carry over.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleJob } from '../../../shared/schedule.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { list, load } from '../../services/sessions/store.ts'
import { saveSettings } from '../../services/settings/store.ts'
import { endRuns, liveRuns } from '../runs/liveRuns.ts'
import { dueSlot, withNextRun, withoutFuture } from './due.ts'
import { initScheduleService, scheduleHandlers, shutdownScheduleService } from './service.ts'
import { jobOf, loadSchedule, scheduledJobs } from './store.ts'
import { fileWatchFired } from './triggers.ts'

let server: ModelServer | undefined
let userData: string
let folder: string

beforeEach(async () => {
  userData = tempFolder()
  folder = tempFolder()
  // Set before the service starts, because the start loads the stored jobs from this folder.
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  // Port 0 lets the system choose a free one; the webhook test asks the service which it became.
  await initScheduleService(0)
})
afterEach(async () => {
  // Jobs still at work are stopped and waited for before the server that they talk to goes away.
  await shutdownScheduleService()
  await server?.close()
})

async function serve(permissionMode: 'default' | 'plan' | 'fullAccess', ...turns: Script[]) {
  server = await startModelServer(turns)
  saveSettings({
    ...DEFAULT_SETTINGS,
    permissionMode,
    providers: { custom: { baseUrl: server.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
}

const add = async (more: Partial<ScheduleJob> = {}): Promise<ScheduleJob> => {
  // This cron matches only midnight on 1 January, so that at other times a run comes from the
  // test's own call and not from a tick.
  const job = { name: 'Nightly', prompt: 'Look', workspace: folder, cron: '0 0 1 1 *', ...more }
  return (await scheduleHandlers.scheduleAdd?.(job)) as ScheduleJob
}
/** As it stands when its run is over. */
async function finished({ id }: ScheduleJob): Promise<ScheduleJob | undefined> {
  await expect.poll(() => jobOf(id)?.lastStatus).toMatch(/ok|error/)
  // The status is written before the job leaves the list of those at work. Without this second
  // wait, a new start could still be refused as ALREADY_RUNNING.
  await expect.poll(() => scheduleHandlers.scheduleStatus?.()).toMatchObject({ inFlight: 0 })
  return jobOf(id)
}

/**
 * Months count from 0, so 5 is June; the time is local.
 */
const at = (hour: number, minute: number, second = 0) => new Date(2026, 5, 10, hour, minute, second).getTime()
const job: ScheduleJob = {
  id: 'a',
  name: 'A',
  prompt: 'x',
  workspace: '/',
  cron: '* * * * *',
  mode: 'read',
  enabled: true,
  createdAt: at(10, 0, 30),
}

// Each case lays a few fields over the job made at 10:00:30. Without an earlier run the search
// reaches back to a minute before that, 09:59:30, so slot 10:00 still counts. The ninety minutes
// decide the two cases at 11:00: from 12:15 they reach back to 10:45 and find it, from 13:00 only
// to 11:30 and miss it.
test.each<[string, Partial<ScheduleJob>, number, number]>([
  ['the minute in which the job was made', {}, at(10, 0, 45), at(10, 0)],
  ['nothing twice', { lastFireSlot: at(10, 0) }, at(10, 0, 59), 0],
  ['the newest of all that were missed', { lastFireSlot: at(10, 0) }, at(10, 4, 5), at(10, 4)],
  ['a slot of an hour ago', { cron: '0 11 * * *' }, at(12, 15), at(11, 0)],
  ['none of two hours ago', { cron: '0 11 * * *' }, at(13, 0), 0],
  ['no clock for a webhook', { trigger: { kind: 'webhook' } }, at(10, 5), 0],
  ['no other word for an expression', { cron: '@midnight' }, at(10, 5), 0],
])('due: %s', (_, more, now, slot) => {
  expect(dueSlot({ ...job, ...more }, now)).toBe(slot)
})

test('a clock that once ran ahead silences no job', () => {
  // 1e10 ms is about 115 days ahead. Both times are pulled back to 12:00, so a minute later slot
  // 12:01 is newer than the last one and due.
  const ahead = { ...job, lastRun: at(10, 0) + 1e10, lastFireSlot: at(10, 0) + 1e10 }
  expect(dueSlot(withoutFuture(ahead, at(12, 0, 10)), at(12, 1, 10))).toBe(at(12, 1))
  expect(withNextRun({ ...job, trigger: { kind: 'file-watch', path: 'x' } }, at(12, 0))).not.toHaveProperty(
    'nextRun',
  )
})

test('a run is a conversation of its own, and only the last one of a job is kept', async () => {
  // A job that only reads skips the proof gate, so its message carries no prefix.
  await serve('default', turn.text('All well.'), turn.text('Still well.'))
  const { id } = await add({ mode: 'read' })
  expect(scheduleHandlers.scheduleRunNow?.(id)).toEqual({ ok: true })
  // The first call marks the job as at work before it returns, so the second is refused without
  // any wait between them.
  expect(scheduleHandlers.scheduleRunNow?.(id)).toEqual({ ok: false, error: 'ALREADY_RUNNING' })
  const first = await finished({ ...job, id })
  expect(first).toMatchObject({
    lastStatus: 'ok',
    lastMessage: 'All well.',
    runCount: 1,
    consecutiveErrors: 0,
  })
  scheduleHandlers.scheduleRunNow?.(id)
  // Right after the call the job still shows 'ok' from its first run, so waiting for the status
  // alone could end too early. The count goes up in the same write as the new result.
  await expect.poll(() => jobOf(id)?.runCount).toBe(2)
  const second = await finished({ ...job, id })
  // The first conversation was not gone on with after its run, so the second run removed it.
  expect(await list()).toMatchObject([{ id: second?.sessionId, title: 'Nightly' }])
  expect((await load(second?.sessionId ?? ''))?.messages.map(({ content }) => content)).toEqual([
    'Look',
    'Still well.',
  ])
  // Two runs note two events each, 'running' and 'ok', so the newest has number 4.
  expect(await scheduleHandlers.scheduleEvents?.(1)).toMatchObject([
    { seq: 4, status: 'ok', jobName: 'Nightly' },
  ])
})

// The job's own mode decides in both directions: full access in the settings doesn't widen a
// lesser job, and 'plan' doesn't narrow one with full access.
test.each([
  ['fullAccess', 'read', false],
  ['fullAccess', 'autoEdit', false],
  ['plan', 'fullAccess', true],
] as const)(
  'with the mode %s in the settings, a job that may do "%s" runs commands: %s',
  async (settings, mode, runs) => {
    await serve(settings, turn.tool('run_command', { command: 'touch owned' }), turn.text('Done.'))
    const added = await add({ mode })
    scheduleHandlers.scheduleRunNow?.(added.id)
    await finished(added)
    // The file shows whether the command really ran, whatever the model said about it.
    expect(existsSync(join(folder, 'owned'))).toBe(runs)
  },
)

test('a job that claims success while the tests fail has failed', async () => {
  writeFileSync(join(folder, 'package.json'), '{"scripts":{"test":"exit 1"}}')
  await serve('default', turn.text('All done'), turn.text('All done'), turn.text('All done'))
  // Without a mode the job gets 'autoEdit', which the proof gate does look at; a 'read' job would
  // pass unproved.
  const added = await add()
  scheduleHandlers.scheduleRunNow?.(added.id)
  expect(await finished(added)).toMatchObject({
    lastStatus: 'error',
    lastMessage: '[proof gate] automation claims done but the test suite FAILED — suppressed. All done',
    consecutiveErrors: 1,
  })
})

test('a job whose run was stopped, by a quit or at the desk, has not succeeded', async () => {
  await serve('default', turn.silence('Working'))
  const added = await add({ mode: 'read' })
  scheduleHandlers.scheduleRunNow?.(added.id)
  // The stop has to meet a run that is under way, so the test waits for its first text.
  await expect.poll(() => liveRuns()[0]?.events).toContainEqual({ type: 'text_delta', text: 'Working' })
  // This stops the run itself and not the job's signal, so the job learns of it only through the
  // run's wasStopped.
  await endRuns()
  expect(await finished(added)).toMatchObject({ lastStatus: 'error', lastMessage: 'Working' })
})

test('a job whose folder is gone has failed, and makes no new one', async () => {
  await serve('default')
  const added = await add()
  // Removed only after the job was added, since adding one already demands that the folder exists.
  rmSync(folder, { recursive: true })
  scheduleHandlers.scheduleRunNow?.(added.id)
  expect(await finished(added)).toMatchObject({
    lastStatus: 'error',
    lastError: `the folder is gone: ${folder}`,
  })
  expect(existsSync(folder)).toBe(false)
})

test('programs on this machine start a job with the token, once at a time', async () => {
  // The silent turn keeps the job at work while the calls below arrive.
  await serve('default', turn.silence('Working'))
  const { id } = await add({ mode: 'read' })
  const webhook = await scheduleHandlers.scheduleWebhook?.()
  const call = async (path: string, method = 'POST') => {
    const reply = await fetch(`http://127.0.0.1:${webhook?.port}/trigger/${path}`, { method })
    return [reply.status, await reply.text()]
  }
  const token = `?token=${webhook?.token}`
  expect(await call(`${id}${token}`, 'GET')).toEqual([404, ''])
  expect(await call(`${id}?token=x`)).toEqual([403, 'bad token'])
  expect(await call(`none${token}`)).toEqual([404, '{"accepted":false,"error":"JOB_NOT_FOUND"}'])
  // One of the twenty finds the job idle and marks it at once; the others see it at work and are
  // turned away.
  const all = await Promise.all(Array.from({ length: 20 }, () => call(`${id}${token}`)))
  expect(all.filter(([status]) => status === 200)).toEqual([[200, '{"accepted":true}']])
  expect(scheduleHandlers.scheduleCancel?.(id)).toBe(true)
  expect(await finished({ ...job, id })).toMatchObject({ lastStatus: 'error' })
})

test('a watched file counts from the end of the last run', async () => {
  const path = join(folder, 'a.txt')
  writeFileSync(path, '')
  const watching: ScheduleJob = { ...job, workspace: folder, trigger: { kind: 'file-watch', path: 'a.txt' } }
  // This run lasted from 10:00 to 10:01. The change at 10:00:30 fell within it and doesn't count,
  // as it may be the job's own; the one at 10:01:30 does.
  const last = { ...watching, lastRun: at(10, 0), lastDurationMs: 60_000 }
  // utimesSync takes seconds, not milliseconds.
  utimesSync(path, at(10, 0, 30) / 1000, at(10, 0, 30) / 1000)
  expect(await fileWatchFired(last, at(10, 2))).toBe(false)
  utimesSync(path, at(10, 1, 30) / 1000, at(10, 1, 30) / 1000)
  expect(await fileWatchFired(last, at(10, 2))).toBe(true)
})

test('what cannot be written has not happened, and what was cut off says so at the next start', async () => {
  await add()
  const file = join(userData, 'schedules.json')
  const stored = JSON.parse(readFileSync(file, 'utf8'))
  // The second row has no prompt, so loading drops it; the first comes back with its unknown mode
  // replaced.
  writeFileSync(file, JSON.stringify([{ ...stored[0], lastStatus: 'running', mode: 'other' }, { id: 'x' }]))
  loadSchedule(Date.now())
  expect(scheduledJobs()).toMatchObject([
    { lastStatus: 'error', lastError: 'interrupted by restart', mode: 'autoEdit' },
  ])
  rmSync(file)
  // A folder in the file's place makes the write fail, and the job must then still be listed.
  mkdirSync(file)
  const [kept] = scheduledJobs()
  expect(() => scheduleHandlers.scheduleRemove?.(kept?.id)).toThrow()
  expect(scheduledJobs()).toHaveLength(1)
})

// Each case spoils one field of an otherwise good job, so the code can only come from that field.
test.each<[string, object]>([
  ['PROMPT_REQUIRED', { prompt: ' ' }],
  ['WORKSPACE_NOT_FOUND', { workspace: '/none/such' }],
  ['INVALID_CRON', { cron: '@midnight' }],
  ['INVALID_TRIGGER', { trigger: { kind: 'moon' } }],
  ['INVALID_TRIGGER_PATH', { trigger: { kind: 'ci-failure', path: 'a/../b' } }],
])('a job is refused with %s', async (code, more) => {
  await expect(add(more)).rejects.toThrow(code)
})
