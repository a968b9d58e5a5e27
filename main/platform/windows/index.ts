/*
 * Carries out the desktop features on Windows by two routes. Notices, the tray and global
 * shortcuts go to a helper: `ask` returns the id of what was made, and `listen` then picks out the
 * events that bear this id. Clipboard, screen capture and program starts each run a PowerShell
 * script through `print`, which gives back its output or throws. Memory figures come from
 * `tasklist` and are shared between calls through `memory`.
 */
import type { TrayIcon } from '../surroundings.ts'
import { pixelsOf } from '../surroundings.ts'
import { script } from '../system/powershell.ts'
import { run } from '../system/run.ts'
import type { SystemSurroundings } from '../system/types.ts'
import { ask, type HelperEvent, listen } from './helper.ts'

/** PowerShell alone takes seconds to start on a slow machine. */
const ANSWER_MS = 10_000
/**
 * The age up to which a `tasklist` reading is reused, so that frequent calls of `memoryOf` don't
 * each start a process.
 */
const MEMORY_MS = 30_000

/** The numbers of `RegisterHotKey`. */
const MODIFIERS = new Map([
  ['Alt', 1],
  ['Ctrl', 2],
  ['Control', 2],
  ['Shift', 4],
  ['Super', 8],
])

/**
 * The negative start makes the first call find the reading too old, however soon after startup it
 * comes; with 0 the empty map would count as fresh for 30 seconds.
 */
let memory = { at: -MEMORY_MS, byPid: new Map<number, number>() }

export const surroundings: SystemSurroundings = {
  async notify({ title, body, onClick }) {
    const notice = await ask('notify', { title, body })
    if (onClick) listen((event) => event.name === 'notice' && event.of === notice && onClick())
    return { ok: true }
  },
  notificationState: async () => 'granted',

  async tray(icon) {
    const of = await ask('tray', {
      icon: icon.icon,
      tooltip: icon.tooltip,
      labels: icon.menu.map((entry) => entry?.label ?? null),
    })
    const forget = listen((event) => event.of === of && react(icon, event))
    icon.shown(true)
    return {
      ok: true,
      remove() {
        forget()
        ask('untray', {}).catch(() => {})
      },
    }
  },

  async globalShortcut(keys, pressed) {
    const names = keys.split('+')
    // The last name is the key, the rest are modifiers: `Ctrl+Shift+K` gives key 75 and modifiers
    // 2 | 4 = 6. A name that is not in the map adds nothing.
    const key = names.pop()?.toUpperCase().charCodeAt(0) ?? 0
    const modifiers = names.reduce((all, name) => all | (MODIFIERS.get(name) ?? 0), 0)
    const of = await ask('keys', { modifiers, key })
    const forget = listen((event) => event.name === 'keys' && event.of === of && pressed())
    return {
      ok: true,
      remove() {
        forget()
        ask('unkeys', { of }).catch(() => {})
      },
    }
  },

  clipboard: {
    async readText() {
      return { ok: true, text: await print('Get-Clipboard -Raw') }
    },
    async writeText(text) {
      // An environment variable would be too short for it.
      const read =
        '(New-Object IO.StreamReader ([Console]::OpenStandardInput()), ([Text.Encoding]::UTF8)).ReadToEnd()'
      // The text travels through standard input and never becomes part of the script, so quotes or
      // `$` in it are not read as PowerShell.
      await print(`Set-Clipboard -Value ${read}`, {}, text)
      return { ok: true }
    },
    async readImage() {
      const base64 = await print(`
        Add-Type -AssemblyName System.Windows.Forms, System.Drawing
        $picture = [Windows.Forms.Clipboard]::GetImage()
        if ($picture) { ${PRINT_PICTURE} }`)
      // Without a picture on the clipboard the script prints nothing, and the empty output becomes
      // null.
      return { ok: true, png: base64 ? Buffer.from(base64, 'base64') : null }
    },
  },

  async capture(display) {
    // Without the first lines Windows would give the pixels of a coarser screen.
    const base64 = await print(
      `
      Add-Type -AssemblyName System.Drawing
      Add-Type -Name Screen -Namespace Vavedi -MemberDefinition '[DllImport("user32.dll")] public static extern bool SetProcessDPIAware();'
      [void][Vavedi.Screen]::SetProcessDPIAware()
      $picture = New-Object Drawing.Bitmap $given.width, $given.height
      [Drawing.Graphics]::FromImage($picture).CopyFromScreen($given.x, $given.y, 0, 0, $picture.Size)
      ${PRINT_PICTURE}`,
      pixelsOf(display),
    )
    return Buffer.from(base64, 'base64')
  },

  async launch(app) {
    await print('Start-Process -FilePath $given.app', { app })
    return { ok: true, how: 'Start-Process' }
  },

  async memoryOf(pids) {
    // A failed reading throws before the assignment, so the old figures and their time stay and
    // the next call tries again.
    if (performance.now() - memory.at > MEMORY_MS)
      memory = { at: performance.now(), byPid: await readMemory() }
    return pids.reduce((sum, pid) => sum + (memory.byPid.get(pid) ?? 0), 0)
  },

  hideWindow: async () => false,
  showWindow: async () => false,
}

/**
 * Expects the script before it to have set `$picture`; base64 lets the bytes pass through a text
 * output.
 */
const PRINT_PICTURE = `
  $stream = New-Object IO.MemoryStream
  $picture.Save($stream, [Drawing.Imaging.ImageFormat]::Png)
  [Convert]::ToBase64String($stream.ToArray())`

async function print(text: string, given: object = {}, input = ''): Promise<string> {
  const { code, out, err } = await script(text, given, { input, timeoutMs: ANSWER_MS })
  if (code !== 0) throw new Error(err)
  return out
}

function react(icon: TrayIcon, { name, item = -1 }: HelperEvent): void {
  if (name === 'icon') icon.onClick()
  // A separator is null and an event without an item looks up -1; in both cases nothing runs.
  if (name === 'menu') icon.menu[item]?.run()
}

/** Lines such as `"chrome.exe","4120","Console","1","182,304 K"`. */
async function readMemory(): Promise<Map<number, number>> {
  const { out } = await run('tasklist', ['/fo', 'csv', '/nh'], { timeoutMs: ANSWER_MS })
  // Splitting at `","` leaves the comma within a number alone: `182,304 K"` becomes 182304, times
  // 1024 = 186679296 bytes. The empty last line yields the key NaN, which no process id matches.
  const rows = out.split(/\r?\n/).map((line) => line.split('","'))
  return new Map(
    rows.map(([, pid, , , size = '']) => [Number(pid), Number(size.replace(/\D/g, '')) * 1024] as const),
  )
}
