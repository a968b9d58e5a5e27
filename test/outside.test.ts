/*
 * Starts runs from outside the window, by `curl` against the program's HTTP server and by the
 * scheduler, and checks what they leave in files, in the event stream and in the window. The
 * model's script starts empty, and each test adds the turns that its run will take. The tests
 * share one program and must run in order: the last one ends it and expects the conversations of
 * all three.
 */
import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { freePort } from '../main/agent/code/debug/adapters.ts'
import { list } from '../main/services/sessions/store.ts'
import type { ApiServerStatus } from '../shared/remote.ts'
import type { ScheduleJob, ScheduleWebhook } from '../shared/schedule.ts'
import { openProgram, type Program, startWith } from './support/browser/index.ts'
import { type ModelServer, startModelServer, turn } from './support/modelServer/index.ts'

let model: ModelServer
let program: Program
let folder: string
let api: ApiServerStatus

beforeAll(async () => {
  model = await startModelServer([])
  program = await openProgram()
  folder = join(program.home, 'project')
  mkdirSync(folder)
  await startWith(program.page, {
    permissionMode: 'fullAccess',
    recentPaths: [folder],
    model: { provider: 'custom', model: 'scripted-model' },
    providers: { custom: { baseUrl: model.url } },
  })
  api = await bridge('apiServerSet', { enabled: true, port: await freePort() })
})
afterAll(async () => {
  // The `?.` lets the clean-up run even if the setup failed before these were set.
  await program?.end()
  await model?.close()
})

/**
 * The arguments travel as a JSON array that the page spreads again: `bridge('scheduleRunNow',
 * 'a')` evaluates `varova.scheduleRunNow(...["a"])`.
 */
const bridge = <T>(member: string, ...args: unknown[]) =>
  program.page.evaluate<T>(`varova.${member}(...${JSON.stringify(args)})`)

/**
 * Resolves only when `curl` exits, which for an event stream means when the server has ended it. A
 * failed `curl` rejects with its exit code in `code`.
 */
async function curl(...args: string[]): Promise<string> {
  const { stdout } = await promisify(execFile)('curl', [
    '-sN',
    '-H',
    `Authorization: Bearer ${api.token}`,
    ...args,
  ])
  return stdout
}
const startRun = async (prompt: string) =>
  JSON.parse(await curl('-d', JSON.stringify({ prompt }), `${api.baseUrl}/run`))

test('a script starts the agent and follows it to its end', async () => {
  model.add(turn.tool('write_file', { path: 'lamp.txt', content: 'green' }), turn.text('The lamp is green.'))
  const { runId } = await startRun('Paint the lamp')
  const events = await curl(`${api.baseUrl}/events?runId=${runId}`)
  // The stream must open with the retry line, carry the answer somewhere, and close with the
  // `done` event, its one line of data and a blank line.
  expect(events).toMatch(/^retry: 3000\n[\s\S]*The lamp is green\.[\s\S]*\nevent: done\n.*\n\n$/)
  expect(readFileSync(join(folder, 'lamp.txt'), 'utf8')).toBe('green')
})

test('a program on this machine has a job done, and the project decides whether it is', async () => {
  // The model will say that it is done, but the project's test script fails, and the job's status
  // has to follow the script.
  writeFileSync(join(folder, 'package.json'), '{"scripts":{"test":"exit 1"}}')
  model.add(turn.text('All done'))
  // This schedule comes due only at midnight on the first of January, so the run is the one
  // started by hand below.
  const about = { name: 'Nightly', prompt: 'Look', workspace: folder, cron: '0 0 1 1 *' }
  const { id } = await bridge<ScheduleJob>('scheduleAdd', about)
  const { url, token, listening } = await bridge<ScheduleWebhook>('scheduleWebhook')
  // Another VAVEDI on this machine may hold the port.
  if (listening) await curl('-X', 'POST', `${url.replace('<jobId>', id)}?token=${token}`)
  else await bridge('scheduleRunNow', id)
  const job = () => bridge<ScheduleJob[]>('scheduleList').then(([first]) => first)
  await expect.poll(job, { timeout: 20_000 }).toMatchObject({
    lastStatus: 'error',
    lastMessage: expect.stringContaining('the test suite FAILED'),
  })
})

test('a run from elsewhere is seen at work; quitting ends its commands and keeps all conversations', async () => {
  // `$$` is the shell's own process id. The `true` at the end keeps the shell waiting as the
  // parent of `sleep`, so there is a command with a child to be ended.
  model.add(turn.tool('run_command', { command: 'echo $$ > pid; sleep 600; true' }))
  await startRun('Wait')
  const pidFile = join(folder, 'pid')
  // The file exists for a moment before it has content, so the wait is for a digit and the line
  // break after it.
  await expect
    .poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8'), { timeout: 20_000 })
    .toMatch(/\d\n/)
  await program.page.click('.rail-btn')
  await program.page.click('.home .session-row')
  await program.page.until(`document.querySelector('.chat-slot .tool-card')?.textContent.includes('echo')`)
  expect(await program.page.evaluate(`document.querySelector('.chat-slot').textContent`)).not.toContain(
    'STOPPED',
  )
  const userData = program.userData
  program.process.kill()
  await expect.poll(() => program.process.exitCode, { timeout: 20_000 }).not.toBeNull()
  // Signal 0 delivers nothing and only asks whether the process exists; ESRCH means that it does
  // not.
  expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow('ESRCH')
  // Exit code 7 is `curl`'s word for a connection that could not be made.
  await expect(curl(`${api.baseUrl}/health`)).rejects.toMatchObject({ code: 7 })
  // `list` runs in the test's own process, so it has to be pointed at the folder of the program
  // that has ended.
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  expect((await list()).map(({ title }) => title)).toEqual(['Wait', 'Nightly', 'Paint the lamp'])
})
