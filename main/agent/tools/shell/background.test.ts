import { existsSync, mkdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { start, stopAll } from '../../../services/processes/background.ts'

let userData: string
beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  onTestFinished(() => stopAll())
})

/** What a process prints first has come when its file is there; then the pause is over. */
async function runBackground(tools: ReturnType<typeof toolWorkspace>, command: string) {
  // Only these two timers are faked; `setImmediate` stays real, because the helper waits on it
  // below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The file appears in the workspace after the command's own output, and the long sleep keeps the
  // process alive beyond the pause.
  const running = tools.call('run_background', { command: `${command}; touch ready; sleep 1000` })
  await vi.waitFor(() => expect(existsSync(tools.at('ready'))).toBe(true))
  await new Promise(setImmediate)
  // Advancing the clock fires only timers that are already set, so it waits until more than one is
  // pending.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(1))
  vi.advanceTimersByTime(1200)
  vi.useRealTimers()
  const outcome = await running
  const [id = ''] = outcome.output.match(/bg-[0-9a-f]{8}/) ?? []
  return { ...outcome, id }
}

test('a server goes on, tells its address and is stopped with all that it has started', async () => {
  const tools = toolWorkspace()
  // The sleep in the background is a child that has to end with the server. The full stop after
  // the address belongs to the sentence and must not become part of the URL.
  const command = "sleep 999 & echo 'Ready on http://localhost:4321/app.'"
  const { ok, output, id } = await runBackground(tools, command)
  expect([ok, output]).toEqual([
    true,
    expect.stringMatching(/^Started background process bg-\w+ \(pid \d+\) — /),
  ])
  expect(output).toContain(
    '\nURLs detected: http://localhost:4321/app\n--- early output ---\n[varova] started',
  )
  expect(tools.asked).toMatchObject([
    { title: 'Start background process', payload: { cwd: tools.ctx.workspace } },
  ])

  const again = await tools.call('process_output', { id })
  // Each read gives only what is new: the early output isn't repeated, but the addresses are.
  expect(again.output).toBe(`[${id}] RUNNING\nURLs detected: http://localhost:4321/app\n(no new output)`)
  const stopped = await tools.call('stop_process', { id })
  expect(stopped.output).toContain(`Stopped ${id}.\n--- final output ---\n`)
  // What it had started held the output open, so that has ended too.
  await vi.waitFor(async () =>
    expect((await tools.call('process_output', { id })).output).toContain('EXITED (code -1)'),
  )
})

test('a command that fails at once is no started process', async () => {
  const { call } = toolWorkspace()
  const { ok, output } = await call('run_background', { command: 'echo "no such script"; exit 3' })
  expect(ok).toBe(false)
  expect(output).toMatch(
    /has already ended, with exit code 3\.\n--- early output ---[\s\S]*\nno such script\n/,
  )
  // Processes that have ended stay in the list of known ones, with their exit code.
  const unknown = await call('process_output', { id: 'bg-1' })
  expect(unknown.output).toMatch(/^Unknown process id: bg-1\.\nKnown processes:\n- bg-\w+ \[exited 3\] echo /)
})

test('the ninth process has to wait for its place', async () => {
  const folder = tempFolder()
  // All nine are started at once, so the limit has to hold even while earlier starts are still
  // under way: eight run, one is refused.
  const started = await Promise.all(Array.from({ length: 9 }, () => start('sleep 1000', folder)))
  expect(started.filter(({ ok }) => !ok)).toMatchObject([
    { error: expect.stringMatching(/^background process limit reached \(8 running\)\. Stop one/) },
  ])
})

test('the folder is the one on the card, and lies in the workspace', async () => {
  const { call, asked, at } = toolWorkspace()
  mkdirSync(at('web'))
  // The link's own path lies in the workspace, but its target doesn't, so comparing the path as
  // text would not be enough.
  symlinkSync(tempFolder(), at('link'))
  for (const cwd of ['../other', 'link']) {
    const { output } = await call('run_background', { command: 'pwd', cwd })
    expect(output).toBe(`cwd must stay inside the workspace: ${cwd}`)
  }
  // Both folders were refused before any card was shown.
  expect(asked).toEqual([])
  const { output } = await call('run_background', { command: 'pwd', cwd: 'web' })
  expect(output).toContain(`\n${at('web')}\n`)
  expect(asked).toMatchObject([{ payload: { command: 'pwd', cwd: at('web') } }])
})

test('the log on disk holds no secrets', async () => {
  const folder = tempFolder()
  const secret = `ghp_${'a1B2'.repeat(9)}`
  // The 40 characters come in two writes, 10 first and the other 30 a moment later. Neither piece
  // is the whole token, so the log has to redact across writes.
  const command = `printf 'token ${secret.slice(0, 10)}'; sleep 0.1; echo '${secret.slice(10)}'`
  const started = await start(command, folder)
  if (!started.ok) throw new Error(started.error)
  // The closing line of the log is written at the end of the process, so reading earlier could
  // miss it.
  await started.ended
  const log = readFileSync(join(userData, 'process-logs', `${started.id}.log`), 'utf8')
  expect(log).toContain('token «redacted»')
  expect(log).toMatch(/\n\[varova\] process exited with code 0 after \d+s\n$/)
})

test('processes are listed up to what can be read', async () => {
  const rows = Array.from({ length: 50 }, (_, at) => `${at} 0.0 0.1 node`).join('\n')
  standIns({ ps: `echo 'PID %CPU %MEM COMMAND\n${rows}\n60 0.0 0.1 chrome'` })
  const { call } = toolWorkspace()
  const all = (await call('process_list', { filter: 'NODE' })).output.split('\n')
  // Fifty rows match whatever the case of the filter, and the chrome row drops out. The 42 lines
  // are the heading, 40 rows and the note about the 10 left over.
  expect([all.length, all[0], all.at(-1)]).toEqual([
    42,
    'PID %CPU %MEM COMMAND',
    '… [10 more; refine the filter]',
  ])
  expect((await call('process_list', { filter: 'zzz' })).output).toBe('No processes match "zzz".')
})

// Here `process.pid` is the test's own process, which plays the part of the app. Each case must be
// refused before a card is shown.
test.each([
  [{}, 'Provide pid (preferred) or name.'],
  [{ pid: 1 }, 'Invalid PID.'],
  [{ pid: process.pid }, 'Refusing to kill the VAVEDI process itself.'],
  [{ name: 'node' }, 'Refusing to kill the VAVEDI process itself.'],
])('%j ends nothing', async (args, said) => {
  const { call, asked } = toolWorkspace()
  expect(await call('process_kill', args)).toMatchObject({ ok: false, output: said })
  expect(asked).toEqual([])
})

test('a name is no pattern and no option', async () => {
  const calls = standIns({ pkill: '' })
  const { call, asked } = toolWorkspace()
  expect((await call('process_kill', { name: '-9.*' })).output).toBe(
    'Termination signal sent to process "-9.*".',
  )
  // `pkill` reads its argument as a regular expression, hence the backslashes before the dot and
  // the star. `-x` asks for the whole name, and `--` keeps `-9` from being read as a signal. The
  // card shows the name as it was given.
  expect(calls('pkill')).toMatchObject([{ args: ['-TERM', '-x', '--', '-9\\.\\*'] }])
  expect(asked).toMatchObject([{ kind: 'delete', title: 'Kill process', payload: { command: 'pkill -9.*' } }])
})
