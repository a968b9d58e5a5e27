import { type Client, createClient, type Event, eventMask, type Server } from 'x11'
import { withTimeout } from '../../../shared/base/async.ts'
import type { Bounds } from '../types.ts'

const ANSWER_MS = 2500
const ANY_TYPE = 0
const ATOM = 4
const WINDOW_MANAGER = eventMask.SubstructureRedirect | eventMask.SubstructureNotify

let current: Promise<Server> | null = null

/** One connection serves all. The next caller opens another when it has broken. */
function xServer(): Promise<Server> {
  const forget = () => {
    if (current === opened) current = null
  }
  if (current) return current
  const connecting = new Promise<Server>((resolve, reject) => {
    if (!process.env.DISPLAY) throw new Error('There is no X server.')
    const client = createClient((error, server) => (error ? reject(error) : resolve(server)))
    client.on('error', () => {})
    client.on('end', forget)
  })
  const opened = withTimeout(connecting, ANSWER_MS, 'The X server does not answer.')
  opened.catch(forget)
  current = opened
  return opened
}

/** The answer to a request. An error that nobody takes would be thrown. */
function ask<T>(begin: (answer: (error: Error | null, value: T) => boolean) => void): Promise<T> {
  const answer = new Promise<T>((resolve, reject) => {
    begin((error, value) => {
      if (error) reject(error)
      else resolve(value)
      return true
    })
  })
  return withTimeout(answer, ANSWER_MS, 'The X server does not answer.')
}

const atom = (client: Client, name: string) => ask<number>((answer) => client.InternAtom(false, name, answer))

/** A property that is a list of numbers; empty when the window has none of that name. */
async function numbers(client: Client, window: number, name: string): Promise<number[]> {
  const property = await atom(client, name)
  const { data } = await ask<{ data: Buffer }>((answer) =>
    client.GetProperty(0, window, property, ANY_TYPE, 0, 10_000, answer),
  )
  return Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(at * 4))
}

/** The windows that we have taken away, by their process, each with the states that it had, such as maximised. */
const hidden = new Map<number, { window: number; states: number[] }>()

/** Withdraws a process's window, as if its own program had done so: it is on no screen and in no list any more. */
export async function hideWindow(pid: number): Promise<boolean> {
  const { client, root } = await open()
  const window = await windowOf(client, root, pid)
  if (window === null) return false
  const states = await numbers(client, window, '_NET_WM_STATE')
  hidden.set(pid, { window, states })
  await ask<void>((answer) => client.UnmapWindow(window, answer))
  // The window manager may have looked away: this tells it for certain.
  const event = { name: 'UnmapNotify', event: root, wid: window, fromConfigure: false }
  await ask<void>((answer) => client.SendEvent(root, false, WINDOW_MANAGER, event, answer))
  return true
}

/** Brings a process's window to the front, and back onto the screen when it was taken away. */
export async function showWindow(pid: number): Promise<boolean> {
  const { client, root } = await open()
  const away = hidden.get(pid)
  if (away) {
    hidden.delete(pid)
    // A window manager reads the states of a new window, and has cleared those of a withdrawn one.
    const property = await atom(client, '_NET_WM_STATE')
    await ask<void>((answer) =>
      client.ChangeProperty(0, away.window, property, ATOM, 32, away.states, answer),
    )
    await ask<void>((answer) => client.MapWindow(away.window, answer))
  }
  const window = away?.window ?? (await windowOf(client, root, pid))
  if (window === null) return false
  await activate(client, root, window)
  return true
}

async function windowOf(client: Client, root: number, pid: number): Promise<number | null> {
  for (const window of await numbers(client, root, '_NET_CLIENT_LIST')) {
    const [owner] = await numbers(client, window, '_NET_WM_PID').catch(() => [])
    if (owner === pid) return window
  }
  return null
}

async function activate(client: Client, root: number, window: number): Promise<void> {
  const FOR_THE_USER = 2
  const type = await atom(client, '_NET_ACTIVE_WINDOW')
  const message = { name: 'ClientMessage', format: 32, wid: window, message_type: type }
  const event = { ...message, data: [FOR_THE_USER, 0, 0, 0, 0] }
  await ask<void>((answer) => client.SendEvent(root, false, WINDOW_MANAGER, event, answer))
}

async function open(): Promise<{ client: Client; root: number; server: Server }> {
  const server = await xServer()
  return { client: server.client, root: server.screen[0]?.root ?? 0, server }
}

/** The pixels of a part of the screen: blue, green, red and a byte without meaning each. */
export async function readScreen({ x, y, width, height }: Bounds): Promise<Buffer> {
  const { client, root } = await open()
  const [WHOLE_PIXELS, ALL_PLANES] = [2, 0xffffffff] as const
  const { data } = await ask<{ data: Buffer }>((answer) =>
    client.GetImage(WHOLE_PIXELS, root, x, y, width, height, ALL_PLANES, answer),
  )
  return data
}

const MODIFIERS = new Map([
  ['Shift', 1],
  ['Ctrl', 4],
  ['Control', 4],
  ['Alt', 8],
  ['Super', 64],
])
/** Caps Lock and Num Lock count as modifiers too; the keys mean the same with them. */
const LOCKS = [0, 2, 16, 18]

/** Takes keys such as "Ctrl+Alt+K" for ourselves, whichever window has the focus. Fails when another program has them. */
export async function grabKeys(keys: string, pressed: () => void): Promise<() => void> {
  const names = keys.split('+')
  const symbol = names.pop()?.toLowerCase().codePointAt(0) ?? 0
  const modifiers = names.reduce((all, name) => all | (MODIFIERS.get(name) ?? 0), 0)
  const { client, root, server } = await open()
  const keycode = await keycodeOf(server, symbol)
  for (const lock of LOCKS)
    await ask<void>((answer) => client.GrabKey(root, 0, modifiers | lock, keycode, 1, 1, answer))

  let releasedAt: number | undefined
  let held = true
  client.on('event', (event: Event) => {
    if (!held || event.keycode !== keycode) return
    // A key that is held down is released and pressed again in the same moment.
    if (event.name === 'KeyRelease') releasedAt = event.time
    else if (event.name === 'KeyPress' && event.time !== releasedAt) pressed()
  })
  return () => {
    held = false
    for (const lock of LOCKS) client.UngrabKey(root, keycode, modifiers | lock, () => true)
  }
}

async function keycodeOf({ client, min_keycode: first, max_keycode: last }: Server, symbol: number) {
  const keys = await ask<number[][]>((answer) => client.GetKeyboardMapping(first, last - first + 1, answer))
  const at = keys.findIndex((symbols) => symbols.includes(symbol))
  if (at < 0) throw new Error('The keyboard has no such key.')
  return first + at
}
