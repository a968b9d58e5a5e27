/*
 * Runs real shell commands in terminals and compares what is pushed to the page, piece by piece. A
 * helper opens a terminal, collects its pushes and waits for the one that ends a command. On this
 * rest the tests of endings, the lasting folder, interrupts, the output limit and the guard. The
 * marker reader and the start arguments are checked without any process.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { armAllowOnce } from '../safety/guard.ts'
import { getSettings, saveSettings } from '../settings/store.ts'
import { MarkerReader, marker } from './marker.ts'
import { shellStart } from './start.ts'
import { create, disposeAll, exec, interrupt, write } from './terminals.ts'

beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  // Registered before the test body, so that terminals are disposed of even when a test fails
  // halfway.
  onTestFinished(disposeAll)
})

/** A terminal in an empty folder, with what the page gets of it. */
async function terminal() {
  const folder = tempFolder()
  const id = await create(folder)
  const shown: string[] = []
  vi.spyOn(platform(), 'send').mockImplementation((channel, payload) => {
    const { terminalId, data } = payload as { terminalId: string; data: string }
    if (channel === PUSHES.onTerminal && terminalId === id) shown.push(data)
  })
  const text = () => shown.join('')
  // Counts pushes, not text: a line end inside a longer push is ordinary output.
  const ends = () => shown.filter((data) => data === '\r\n').length
  // Takes the pushes out as it returns them, so the count starts from zero for the next command.
  const ended = async (count = 1) => {
    await vi.waitFor(() => expect(ends()).toBe(count), 10_000)
    return shown.splice(0).join('')
  }
  return { id, folder, shown, text, ends, ended, run: (typed: string) => exec(id, typed).then(() => ended()) }
}

// The script prints a line end before its marker, hence "a", two line ends and then the push that
// ends the command. "exit 3" leaves the shell before the marker is printed, so that line end is
// missing, yet the end still comes.
test.each([
  ['a here-document', "cat > h.txt <<'EOF'\nhello\nEOF\ncat h.txt", 'hello\n\n\r\n'],
  ['a comment at its end', 'echo a # b', 'a\n\n\r\n'],
  ['nothing to say', 'true', '\n\r\n'],
  ['no marker', 'echo a; exit 3', 'a\n\r\n'],
  ['a line end alone', "printf '\\r\\n'", '\r\n\n\r\n'],
])('a command with %s ends once', async (_what, typed, shown) => {
  const { run } = await terminal()
  expect(await run(typed)).toBe(shown)
  expect(await run('echo next')).toBe('next\n\n\r\n')
})

// The command reaches eval as an argument, so the quote can't take in the rest of the script.
test('an open quote is a mistake of that command alone', async () => {
  const { run } = await terminal()
  expect(await run('echo "x')).toContain('unexpected EOF')
  expect(await run('echo next')).toBe('next\n\n\r\n')
})

test('what is exactly the end of a command to the page comes only there', async () => {
  const { id, shown, ended } = await terminal()
  // "read" keeps the command going, so the line end is flushed by itself. It would look like the
  // end to the page and is therefore sent as "\n".
  await exec(id, "printf '\\r\\n'; read x")
  await vi.waitFor(() => expect(shown).toEqual(['\n']))
  expect(write(id, 'go\n')).toBe(true)
  expect(await ended()).toBe('\n\n\r\n')
  expect(write(id, 'late')).toBe(false)
})

// The quote in the folder's name would break a script that had the path written into it.
test('the folder lasts from one command to the next', async () => {
  const { folder, run } = await terminal()
  mkdirSync(join(folder, "it's"))
  await run('cd "it\'s"')
  expect(await run('pwd')).toBe(`${folder}/it's\n\n\r\n`)
})

test('a command that goes on is ended by the next, by an interrupt, and with the program', async () => {
  const { id, text, ended } = await terminal()
  await exec(id, 'echo one; sleep 1000')
  await vi.waitFor(() => expect(text()).toContain('one'))
  // The shell itself is done at once, but the sleep in the background still holds its output open,
  // so the command goes on until the interrupt.
  await exec(id, 'echo two; sleep 1000 &')
  await vi.waitFor(() => expect(text()).toContain('two'))
  interrupt(id)
  // One end for both commands: the first, cut off by the second, sends none of its own.
  expect(await ended()).toMatch(/^one\ntwo\n\n\^C\r\n\r\n$/)
  interrupt(id)
  disposeAll()
  await expect(exec(id, 'pwd')).rejects.toThrow('UNKNOWN_TERMINAL')
})

// The numbers make 588 895 characters. The marker comes far behind the limit and must still be
// read, or the next command would start in the old folder. The 2 in the length is the push that
// ends the command.
test('more output than the page keeps is dropped, and the folder is still followed', async () => {
  const { folder, run } = await terminal()
  mkdirSync(join(folder, 'sub'))
  const shown = await run('seq 1 100000; cd sub')
  const notice =
    '\r\n[varova] output truncated at 100000 chars — further output is not displayed (process still running)\r\n'
  expect(shown.length).toBe(100_000 + notice.length + 2)
  expect(shown.endsWith(`${notice}\r\n`)).toBe(true)
  expect(await run('pwd')).toBe(`${folder}/sub\n\n\r\n`)
})

test('a dangerous line holds up the whole text until it is released, once', async () => {
  const { id, folder, text, shown, run } = await terminal()
  const typed = 'echo a >> log\nsudo -n true'
  await exec(id, typed)
  await vi.waitFor(() => expect(text()).toMatch(/^\r\n\[varova\] ⛔ blocked by terminal guard: .*sudo/))
  expect(text()).toMatch(
    /\r\n\[varova\] approve once from the security prompt, then re-run to execute\.\r\n$/,
  )
  shown.length = 0

  // Released with a line end that the command itself lacks: this makes no difference.
  expect(armAllowOnce(`${typed}\n`)).toEqual({ ok: true, armed: true })
  await run(typed)
  await exec(id, typed)
  await vi.waitFor(() => expect(text()).toContain('blocked by terminal guard'))
  // One "a" from three attempts: the harmless first line didn't run in either refused text.
  expect(readFileSync(join(folder, 'log'), 'utf8')).toBe('a\n')
  expect(armAllowOnce(' ')).toEqual({ ok: false, armed: false, error: 'CMD_REQUIRED' })
})

test('without the guard the worst is refused all the same', async () => {
  const { id, text, run } = await terminal()
  saveSettings({ ...getSettings(), terminalGuard: 'off' })
  await run('sudo -n true')
  await exec(id, 'shutdown -h now')
  await vi.waitFor(() => expect(text()).toMatch(/⛔ BLOCKED_DANGEROUS_COMMAND: host power control — refused/))
})

test('the marker is found however it is cut', () => {
  const stream = `a\u0001b${marker('/tmp/x', '0')}late`
  for (let cut = 1; cut < stream.length; cut++) {
    const reader = new MarkerReader()
    const first = reader.push(stream.slice(0, cut))
    const second = first.folder === undefined ? reader.push(stream.slice(cut)) : { text: '' }
    expect([first.text + second.text, first.folder ?? second.folder]).toEqual(['a\u0001b', '/tmp/x'])
  }
})

// The text holds quotes, a substitution and a comment sign. It must turn up in exactly one
// argument or variable, and unchanged. The system is a parameter, so the Windows starts are
// checked anywhere.
test.each([
  ['linux', 'wsl'],
  ['linux', 'pwsh'],
  ['win32', 'powershell'],
  ['win32', 'wsl'],
  ['win32', 'bash'],
] as const)('on %s, %s gets the command beside the script', (system, shell) => {
  const typed = 'echo "$(x)\' # '
  const { args, env } = shellStart(shell, typed, '/', system)
  const places = [...args, ...Object.values(env ?? {})]
  expect(places.filter((place) => place.includes(typed))).toEqual([typed])
})
