import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

export interface Display {
  /** What programs need in their environment to draw there. */
  env: Record<string, string>
  end(): Promise<void>
}

/** A screen of its own with a window manager. Only Linux needs one; elsewhere the user's screen serves. */
export async function openDisplay(): Promise<Display> {
  if (process.platform !== 'linux') return { env: {}, end: async () => {} }
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1920x1080x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = await once(server.stdio[3] as Readable, 'data')
  const env = { DISPLAY: `:${String(number).trim()}` }
  const manager = spawn('openbox', [], { stdio: 'ignore', env: { ...process.env, ...env } })
  return {
    env,
    async end() {
      await endProcess(manager)
      await endProcess(server)
    },
  }
}

export async function endProcess(child: ChildProcess, signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  const exit = once(child, 'exit')
  child.kill(signal)
  await exit
}
