import { runProgram } from '../../../services/shell/runProgram.ts'
import type { Input, SendInput } from './desktopControl.ts'

const TIMEOUT_MS = 60_000
const BUTTONS = { left: '1', middle: '2', right: '3' }
const [UP, DOWN, LEFT, RIGHT] = ['4', '5', '6', '7']

export const xdotoolInput: SendInput = async (input, { workspace, signal }) => {
  const args = argsOf(input)
  const run = await runProgram('xdotool', args, {
    cwd: workspace,
    // Its way into the screen is named by a variable that looks like a secret.
    env: process.env,
    timeoutMs: TIMEOUT_MS,
    signal,
    ...(input.do === 'type' && { input: input.text }),
  })
  return run.code === 0 ? null : run.stderr.trim().slice(-1500) || `xdotool ended with code ${run.code}`
}

function argsOf(input: Input): string[] {
  switch (input.do) {
    case 'click': {
      const { x, y, button, times } = input
      const click = ['click', '--repeat', `${times}`, '--delay', '80', BUTTONS[button]]
      return ['mousemove', `${x}`, `${y}`, ...click]
    }
    case 'type':
      return ['type', '--clearmodifiers', '--delay', '8', '--file', '-']
    case 'key':
      return ['key', '--clearmodifiers', '--', keysymsOf(input.key)]
    case 'scroll': {
      const turn = (notches: number, button: string) =>
        notches === 0 ? [] : ['click', '--repeat', `${Math.abs(notches)}`, '--delay', '10', button]
      const { dx, dy } = input
      return [...turn(dy, dy > 0 ? DOWN : UP), ...turn(dx, dx > 0 ? RIGHT : LEFT)]
    }
  }
}

const KEYSYMS: Record<string, string> = {
  enter: 'Return',
  return: 'Return',
  esc: 'Escape',
  escape: 'Escape',
  tab: 'Tab',
  space: 'space',
  backspace: 'BackSpace',
  delete: 'Delete',
  del: 'Delete',
  insert: 'Insert',
  home: 'Home',
  end: 'End',
  pageup: 'Prior',
  pagedown: 'Next',
  up: 'Up',
  down: 'Down',
  left: 'Left',
  right: 'Right',
  arrowup: 'Up',
  arrowdown: 'Down',
  arrowleft: 'Left',
  arrowright: 'Right',
  control: 'ctrl',
  cmd: 'super',
  win: 'super',
  meta: 'super',
}

/** "ctrl+Enter" as X11 names its keys: "ctrl+Return". A sign such as "/" goes by its number. */
export const keysymsOf = (keys: string): string =>
  keys
    .split(/\+(?=.)/)
    .map((key) => KEYSYMS[key.toLowerCase()] ?? (/^[^a-z\d]$/iu.test(key) ? numberOf(key) : key))
    .join('+')

const numberOf = (sign: string) =>
  `U${(sign.codePointAt(0) ?? 0).toString(16).toUpperCase().padStart(4, '0')}`
