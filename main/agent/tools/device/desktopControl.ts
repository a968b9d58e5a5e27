import type { DeviceImpl } from '../../../services/device.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { windowsInput } from './desktopWindows.ts'
import { xdotoolInput } from './desktopX11.ts'
import { onDesktop } from './onDesktop.ts'
import { takeScreenshot } from './screen.ts'

const MAX_TEXT = 5000
const MAX_KEY = 60
const MAX_NOTCHES = 40

const XDOTOOL_MISSING =
  'xdotool not installed — desktop_control needs it on Linux. Install with `sudo apt install xdotool` (or your distro equivalent), or use the browser_* tools / screenshot instead.'

export type Button = 'left' | 'middle' | 'right'

/** What can be done with mouse and keyboard. */
export type Input =
  | { do: 'click'; x: number; y: number; button: Button; times: 1 | 2 }
  | { do: 'type'; text: string }
  | { do: 'key'; key: string }
  | { do: 'scroll'; dx: number; dy: number }

/** Does it, and answers null, or why it could not. */
export type SendInput = (input: Input, ctx: ToolContext) => Promise<string | null>

/** An action with its arguments as the card shows them, and what is said when it is done; or what is wrong with it. */
type Planned = { input: Input; words: string[]; done: string } | { fault: string }

const ACTIONS: Record<string, (args: ToolArgs, desktop: DeviceImpl) => Planned | Promise<Planned>> = {
  click: (args, desktop) => click(args, desktop, 1),
  double_click: (args, desktop) => click(args, desktop, 2),
  type({ text: given }) {
    const text = asString(given)
    if (text === '') return { fault: 'type needs "text"' }
    if (text.length > MAX_TEXT) return { fault: `text too long (${text.length} characters; max ${MAX_TEXT})` }
    return { input: { do: 'type', text }, words: [text], done: `Typed ${text.length} characters.` }
  },
  key({ key: given }) {
    const key = asString(given).trim()
    if (key === '') return { fault: 'key needs "key", such as "Enter" or "ctrl+s"' }
    if (key.length > MAX_KEY) return { fault: `key too long (max ${MAX_KEY} characters)` }
    return { input: { do: 'key', key }, words: [key], done: `Pressed ${key}.` }
  },
  scroll(args) {
    const notches = (value: unknown) =>
      Math.min(MAX_NOTCHES, Math.max(-MAX_NOTCHES, Math.round(asNumber(value, 0))))
    const [dx, dy] = [notches(args.dx), notches(args.dy)]
    if (dx === 0 && dy === 0) return { fault: 'scroll needs "dx" or "dy"' }
    return { input: { do: 'scroll', dx, dy }, words: [`${dx}`, `${dy}`], done: `Scrolled by ${dx},${dy}.` }
  },
}

/** Mouse and keyboard of the user's own desktop. Every action is asked for. */
export const desktopControl = onDesktop('Desktop control is', async (desktop, args, ctx) => {
  const action = asString(args.action)
  if (action === 'screenshot')
    return (await approveInput(action, [], ctx)) ? takeScreenshot(desktop) : denied(ctx)

  const plan = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined
  if (!plan) return failed(`action must be one of screenshot | ${Object.keys(ACTIONS).join(' | ')}`)
  const missing = await whyNoInput()
  if (missing) return fail(missing)
  const planned = await plan(args, desktop)
  if ('fault' in planned) return failed(planned.fault)

  if (!(await approveInput(action, planned.words, ctx))) return denied(ctx)
  const send: SendInput = process.platform === 'win32' ? windowsInput : xdotoolInput
  const fault = await send(planned.input, ctx)
  return fault === null ? ok(planned.done) : failed(fault)
})

const failed = (fault: string): ToolOutcome => fail(`desktop_control: ${fault}`)

async function whyNoInput(): Promise<string | null> {
  if (process.platform === 'darwin')
    return 'desktop_control: mouse and keyboard are not supported on macOS. Take a screenshot, or use the browser_* tools.'
  if (process.platform === 'win32') return null
  if (!process.env.DISPLAY) return 'desktop_control: there is no X display (DISPLAY is unset).'
  return (await versionOf('xdotool', ['version'])) === null ? XDOTOOL_MISSING : null
}

async function click(args: ToolArgs, desktop: DeviceImpl, times: 1 | 2): Promise<Planned> {
  const [x, y] = [asNumber(args.x ?? '?', Number.NaN), asNumber(args.y ?? '?', Number.NaN)]
  if (Number.isNaN(x) || Number.isNaN(y)) return { fault: 'a click needs "x" and "y"' }
  const screens = await desktop.screens()
  const isOnScreen = screens.some(
    (screen) => x >= screen.x && x < screen.x + screen.width && y >= screen.y && y < screen.y + screen.height,
  )
  if (!isOnScreen) {
    const sizes = screens.map((screen) => `${screen.width}×${screen.height} at ${screen.x},${screen.y}`)
    return { fault: `${x},${y} is outside the screen (${sizes.join('; ') || 'its size is not known'})` }
  }
  const button = args.button === 'right' || args.button === 'middle' ? args.button : 'left'
  return {
    input: { do: 'click', x: Math.round(x), y: Math.round(y), button, times },
    words: [`${x}`, `${y}`, ...(button === 'left' ? [] : [button])],
    done: `${times === 2 ? 'Double-clicked' : 'Clicked'} at ${x},${y}.`,
  }
}

/**
 * Asks under a name that each action has for itself, so that "always" for typing allows no click. What an outsider has
 * written may be behind it as long as untrusted content is fresh; then only the user can allow it.
 */
function approveInput(action: string, words: readonly string[], ctx: ToolContext): Promise<boolean> {
  const taint = getRunGates(ctx.sessionId)?.taint
  const isTainted = taint?.hasActive() ?? false
  const sources = isTainted && taint ? taint.describe().split('\n') : []
  const why = 'desktop input injection while untrusted content is active'
  if (isTainted) ctx.emit({ type: 'taint_escalation', why, classes: ['exec', 'desktop-injection'], sources })
  const command = [`desktop_${action}`, ...words.map(shQuote)].join(' ')
  return ctx.approve({
    kind: 'command',
    title: 'Control the desktop',
    detail: isTainted ? `[TAINT ESCALATION] ${why}\n${sources.join('\n')}\n\n${command}` : command,
    payload: { command, cwd: ctx.workspace },
    ...(isTainted && { force: true }),
  })
}
