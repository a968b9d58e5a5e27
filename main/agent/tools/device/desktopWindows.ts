import { asArguments } from '../../../platform/system/powershell.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { sanitizeSpawnEnv } from '../../../services/shell/spawnEnv.ts'
import type { Input, SendInput } from './desktopControl.ts'

const TIMEOUT_MS = 60_000

/** The two calls of the system that move and press the mouse. */
const MOUSE = `Add-Type -TypeDefinition 'using System; using System.Runtime.InteropServices;
  public class VavediDesktop {
    [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();
    [DllImport("user32.dll")] public static extern bool SetCursorPos(int x, int y);
    [DllImport("user32.dll")] public static extern void mouse_event(uint flags, uint dx, uint dy, uint data, UIntPtr extra);
  }'
  [void][VavediDesktop]::SetProcessDPIAware()`

const CLICK = `${MOUSE}
  [void][VavediDesktop]::SetCursorPos($given.x, $given.y)
  foreach ($time in 1..$given.times) {
    [VavediDesktop]::mouse_event($given.down, 0, 0, 0, [UIntPtr]::Zero)
    [VavediDesktop]::mouse_event($given.up, 0, 0, 0, [UIntPtr]::Zero)
    Start-Sleep -Milliseconds 80
  }`

const SCROLL = `${MOUSE}
  foreach ($turn in $given.turns) {
    [VavediDesktop]::mouse_event($turn.flag, 0, 0, $turn.amount, [UIntPtr]::Zero)
  }`

const KEYS = `Add-Type -AssemblyName System.Windows.Forms
  [Windows.Forms.SendKeys]::SendWait($given.keys)`

/** What varies comes as a line of JSON over standard input, never as a part of the script. */
const READ_GIVEN = `$ErrorActionPreference = 'Stop'
  $reader = New-Object IO.StreamReader ([Console]::OpenStandardInput()), ([Text.Encoding]::UTF8)
  $given = $reader.ReadToEnd() | ConvertFrom-Json`

const BUTTONS = { left: [0x02, 0x04], right: [0x08, 0x10], middle: [0x20, 0x40] }
const [WHEEL, SIDEWAYS, NOTCH] = [0x0800, 0x1000, 120]

export const windowsInput: SendInput = async (input, { workspace, signal }) => {
  const [script, given] = scriptFor(input)
  const run = await runProgram('powershell.exe', asArguments(`${READ_GIVEN}\n${script}`), {
    cwd: workspace,
    env: sanitizeSpawnEnv(),
    timeoutMs: TIMEOUT_MS,
    signal,
    input: JSON.stringify(given),
  })
  return run.code === 0 ? null : run.stderr.trim().slice(-1500) || `PowerShell ended with code ${run.code}`
}

export function scriptFor(input: Input): [script: string, given: object] {
  switch (input.do) {
    case 'click': {
      const [down, up] = BUTTONS[input.button]
      return [CLICK, { x: input.x, y: input.y, times: input.times, down, up }]
    }
    case 'type':
      return [
        KEYS,
        { keys: sendKeysEscape(input.text).replace(/\r?\n/g, '{ENTER}').replaceAll('\t', '{TAB}') },
      ]
    case 'key':
      return [KEYS, { keys: sendKeysOf(input.key) }]
    case 'scroll': {
      // The call takes no negative numbers, but reads large ones as such. Downwards counts as negative.
      const turn = (flag: number, notches: number) => ({ flag, amount: (notches * NOTCH) >>> 0 })
      const turns = [turn(WHEEL, -input.dy), turn(SIDEWAYS, input.dx)]
      return [SCROLL, { turns: turns.filter(({ amount }) => amount !== 0) }]
    }
  }
}

/** A text as `SendKeys` types it: these signs would mean keys. */
const sendKeysEscape = (text: string): string => text.replace(/[{}+^%~()[\]]/g, '{$&}')

const MODIFIERS: Record<string, string> = { ctrl: '^', control: '^', alt: '%', shift: '+' }
const NAMES: Record<string, string> = {
  return: 'ENTER',
  escape: 'ESC',
  del: 'DELETE',
  pageup: 'PGUP',
  pagedown: 'PGDN',
  arrowup: 'UP',
  arrowdown: 'DOWN',
  arrowleft: 'LEFT',
  arrowright: 'RIGHT',
}

/** "ctrl+shift+End" as `SendKeys` writes it: "^+{END}". */
function sendKeysOf(keys: string): string {
  const names = keys.toLowerCase().split(/\+(?=.)/)
  const key = names.pop() ?? ''
  const unknown = names.find((name) => !MODIFIERS[name])
  if (unknown) throw new Error(`desktop_control: "${unknown}" cannot be held down on Windows.`)
  const modifiers = names.map((name) => MODIFIERS[name]).join('')
  if (key === 'space') return `${modifiers} `
  return modifiers + (key.length === 1 ? sendKeysEscape(key) : `{${NAMES[key] ?? key.toUpperCase()}}`)
}
