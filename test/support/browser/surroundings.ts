import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { type Display, endProcess, openDisplay } from './display.ts'

/** A screen with what a desktop has around its windows. */
export interface SurroundingsOfTest extends Display {
  /** Runs a program there to its end, such as `xdotool`, and returns what it prints; empty when it fails. */
  run(program: string, ...args: string[]): string
  /** Waits until a program there prints something, and returns that. */
  until(program: string, ...args: string[]): Promise<string>
  /** A panel with a tray and nothing else. */
  startPanel(): Promise<void>
  endPanel(): Promise<void>
}

/** One panel in the upper left corner, 40 pixels high, that holds the tray alone. */
const PANEL = `<?xml version="1.0" encoding="UTF-8"?>
<channel name="xfce4-panel" version="1.0">
  <property name="configver" type="int" value="2"/>
  <property name="panels" type="array">
    <value type="int" value="1"/>
    <property name="panel-1" type="empty">
      <property name="position" type="string" value="p=6;x=0;y=0"/>
      <property name="length" type="uint" value="10"/>
      <property name="length-adjust" type="bool" value="false"/>
      <property name="size" type="uint" value="40"/>
      <property name="plugin-ids" type="array"><value type="int" value="1"/></property>
    </property>
  </property>
  <property name="plugins" type="empty">
    <property name="plugin-1" type="string" value="systray">
      <property name="square-icons" type="bool" value="true"/>
    </property>
  </property>
</channel>
`

/** Opens a screen with a session bus and a program for notifications. */
export async function openSurroundings(): Promise<SurroundingsOfTest> {
  const display = await openDisplay()
  const home = mkdtempSync(join(tmpdir(), 'desktop-'))
  const settings = join(home, 'xfce4/xfconf/xfce-perchannel-xml')
  mkdirSync(settings, { recursive: true })
  writeFileSync(join(settings, 'xfce4-panel.xml'), PANEL)
  const own = { ...process.env, ...display.env, HOME: home, XDG_CONFIG_HOME: home, XDG_RUNTIME_DIR: home }

  const bus = spawn('dbus-daemon', ['--session', '--print-address', '--nofork'], {
    env: own,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = await once(bus.stdout, 'data')
  const env = { ...display.env, DBUS_SESSION_BUS_ADDRESS: String(address).trim() }
  const start = (program: string, ...args: string[]) =>
    spawn(program, args, { env: { ...own, ...env }, stdio: 'ignore' })
  const notifications = start('dunst')
  let panel: ChildProcess | null = null

  function run(program: string, ...args: string[]): string {
    try {
      const options = { env: { ...own, ...env }, timeout: 5000, encoding: 'utf8' } as const
      return execFileSync(program, args, { ...options, stdio: ['ignore', 'pipe', 'ignore'] }).trim()
    } catch {
      return ''
    }
  }
  async function until(program: string, ...args: string[]): Promise<string> {
    for (let tries = 0; tries < 150; tries++) {
      const printed = run(program, ...args)
      if (printed) return printed
      await sleep(100)
    }
    throw new Error(`${program} ${args.join(' ')} prints nothing.`)
  }
  async function endPanel(): Promise<void> {
    if (panel) await endProcess(panel, 'SIGKILL')
    panel = null
  }

  return {
    env,
    run,
    until,
    async startPanel() {
      panel = start('xfce4-panel', '--disable-wm-check')
      await until('xdotool', 'search', '--onlyvisible', '--class', 'xfce4-panel')
    },
    endPanel,
    async end() {
      await endPanel()
      await endProcess(notifications)
      await endProcess(bus)
      await display.end()
      rmSync(home, { recursive: true, force: true })
    },
  }
}
