import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { standIns } from '../../test/support/programs.ts'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { surroundings as mac } from './mac/index.ts'
import { linux } from './system/linux.ts'
import { systemSurroundings } from './systemSurroundings.ts'
import { surroundings as windows } from './windows/index.ts'

/**
 * Holds quotes, a command separator, a substitution and a line that begins with an option. Pasted
 * into a script or a command line, some part of it would be taken for syntax.
 */
const HOSTILE = `"; rm -rf / $(x) 'y'\n-e z`

test('a desktop that hangs costs three seconds and one line in the log', async () => {
  vi.useFakeTimers()
  const log = vi.fn()
  // A promise that never settles, so only the time limit can end the call.
  const hangs = { ...linux, surroundings: () => new Promise<never>(() => {}) }
  const { notify } = systemSurroundings(hangs, () => null, log)
  // The second round fails in the same way but must not log again.
  for (const _ of [1, 2]) {
    const shown = notify({ title: 'a', body: 'b' })
    await vi.advanceTimersByTimeAsync(3000)
    expect(await shown).toEqual({ ok: false, error: 'The desktop does not answer.' })
  }
  expect(log).toHaveBeenCalledOnce()
})

test('macOS gets texts as arguments and input, never inside a script', async () => {
  const calls = standIns({ osascript: 'echo "«data PNGf89504E47»"', pbcopy: '', pbpaste: 'printf "a\\n"' })
  await mac.notify({ title: HOSTILE, body: '-e' })
  // Title and body have to be the last two arguments, unchanged, even when the body looks like an
  // option.
  expect(calls('osascript')[0]?.args.slice(-2)).toEqual([HOSTILE, '-e'])
  await mac.clipboard.writeText(HOSTILE)
  expect(calls('pbcopy')[0]?.input).toBe(HOSTILE)
  const { png } = (await mac.clipboard.readImage()) as { png: Buffer }
  // The hex digits 89504E47 in the faked answer are these four bytes. Latin-1 turns each byte into
  // one character, so 0x89 can be compared too.
  expect(png.toString('latin1')).toBe('\x89PNG')
})

test('so does Windows, whose scripts are always the same', async () => {
  const calls = standIns({ 'powershell.exe': 'echo done' })
  await windows.clipboard.writeText(HOSTILE)
  await windows.launch(HOSTILE)
  await windows.launch('other')
  const [written, ...launched] = calls('powershell.exe')
  expect(written?.input).toBe(HOSTILE)
  // Two different names give the same command line. The name itself is found only in the
  // environment, as Base64 of JSON, which the next lines decode.
  expect(launched[0]?.args).toEqual(launched[1]?.args)
  const given = Buffer.from(launched[0]?.env.VAVEDI_GIVEN ?? '', 'base64').toString()
  expect(JSON.parse(given)).toEqual({ app: HOSTILE })
})

/** Answers every request, and tells of a click on the second entry of the menu and of the icon's end. */
const HELPER = `#!/usr/bin/env node
const { appendFileSync } = require('fs')
const say = (message) => console.log(JSON.stringify(message))
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  appendFileSync(process.env.HEARD, line + '\\n')
  const { id, do: what } = JSON.parse(line)
  say({ id, ok: what !== 'keys', error: 'taken' })
  if (what === 'tray') say({ name: 'menu', of: id, item: 1 })
})
`

test('one helper on Windows holds icon, notices and keys', async () => {
  const folder = tempFolder()
  const heard = join(folder, 'heard')
  writeFileSync(join(folder, 'powershell.exe'), HELPER)
  chmodSync(join(folder, 'powershell.exe'), 0o755)
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  // The helper inherits this variable and appends each request to that file, so it has to be set
  // before the first call starts the helper.
  vi.stubEnv('HEARD', heard)

  // Resolves only when the helper's message about item 1, counted from 0, has reached the Quit
  // entry.
  const clicked = new Promise<void>((resolve) => {
    const menu = [
      { label: 'Show', run() {} },
      { label: 'Quit', run: resolve },
    ]
    void windows.tray({ icon: null, tooltip: 'Varova', menu, onClick() {}, shown() {} })
  })
  // Waiting for the click also makes sure that the tray request is written before the notice,
  // which the order checked below relies on.
  await clicked
  await windows.notify({ title: HOSTILE, body: '' })
  await expect(windows.globalShortcut('Control+Alt+K', () => {})).rejects.toThrow('taken')
  const requests = readFileSync(heard, 'utf8').trim().split('\n')
  // The list must have exactly these three requests, though each may hold more fields, such as its
  // id. The key 75 is the character code of K.
  expect(requests.map((line) => JSON.parse(line))).toMatchObject([
    { do: 'tray', labels: ['Show', 'Quit'] },
    { do: 'notify', title: HOSTILE },
    { do: 'keys', modifiers: 3, key: 75 },
  ])
})
