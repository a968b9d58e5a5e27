import type { ChildProcess } from 'node:child_process'
import spawn from 'cross-spawn'
import { endWithProgram } from '../../shell/endWithProgram.ts'
import { programPath } from '../../shell/programPath.ts'
import { sanitizeSpawnEnv } from '../../shell/spawnEnv.ts'
import { type DevServer, slots, tell } from '../slots.ts'
import { verifyPreviewUrl } from '../verify.ts'
import { syncWatcher } from '../watcher.ts'
import { detectUrl } from './detectUrl.ts'
import { LineBuffer, sanitizeLogLine } from './devLog.ts'
import type { DevPlan } from './plan.ts'

/** A server that has said nothing of an address by then is told as a failure. It may still come. */
const START_MS = 20_000
/** How often an address is tried that does not answer yet. */
const RETRY_MS = 600
/** Later, whoever answers on the expected port is somebody else. */
const PORT_MS = 45_000
const LOG = { kept: 240, characters: 400 }

export function startPlan({ command, args }: DevPlan, cwd: string): ChildProcess {
  // Where "localhost" means ::1 first, many servers would listen there alone, and never answer on 127.0.0.1.
  const NODE_OPTIONS = `${process.env.NODE_OPTIONS ?? ''} --dns-result-order=ipv4first`.trim()
  // What npm says of its own new versions would stand where the user looks for the cause of a failure.
  const quiet = { FORCE_COLOR: '0', BROWSER: 'none', NPM_CONFIG_UPDATE_NOTIFIER: 'false' }
  const env = sanitizeSpawnEnv({ ...quiet, NODE_OPTIONS })
  const options = { cwd, env, detached: process.platform !== 'win32', windowsHide: true }
  const child =
    args === 'shell'
      ? spawn(command, { ...options, shell: true })
      : spawn(programPath(command), [...args], options)
  // It stays open: some servers end with their input.
  child.stdin?.on('error', () => {})
  endWithProgram(child)
  return child
}

interface Start {
  plan: DevPlan
  workspace: string
  firstLine: string
  /** Somebody else listens on the expected port, so only what the server says counts. */
  isTaken: boolean
}

/** Whatever comes from a server that another one has replaced is dropped. */
export function follow(child: ChildProcess, { plan, workspace, firstLine, isTaken }: Start): void {
  const server: DevServer = {
    child,
    script: plan.script,
    workspace,
    url: null,
    state: 'starting',
    lines: [firstLine],
    startedAt: Date.now(),
  }
  slots.dev = server
  syncWatcher()

  const isWaiting = () => slots.dev === server && server.child !== null && server.url === null
  const tried = new Set<string>()

  function note(line: string): void {
    server.lines = [...server.lines, line].slice(-LOG.kept)
  }
  function hear(raw: string, level: 'info' | 'warn'): void {
    const text = sanitizeLogLine(raw).slice(0, LOG.characters)
    if (!text.trim() || slots.dev !== server) return
    note(text)
    tell({ kind: 'log', level, text })
    const url = detectUrl(text)
    if (url) void tryAddress(url)
  }
  /** Nobody hears of an address before it has answered. */
  async function tryAddress(url: string, forMs = Number.POSITIVE_INFINITY): Promise<boolean> {
    if (tried.has(url)) return false
    tried.add(url)
    const until = Date.now() + forMs
    while (isWaiting() && Date.now() < until) {
      // The first answer of some is a whole build away.
      const { ok } = await verifyPreviewUrl(url, 10_000, false)
      if (ok && isWaiting()) {
        clearTimeout(tooLong)
        Object.assign(server, { url, state: 'ready' })
        tell({ kind: 'dev', state: 'ready', url, ws: workspace })
        return true
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS).unref())
    }
    return false
  }
  async function tryPort(port: number): Promise<void> {
    const isFound = await tryAddress(`http://127.0.0.1:${port}`, PORT_MS)
    if (isFound) note(`[varova] dev server answered on port ${port}`)
  }
  function end(state: 'stopped' | 'error', lastLine: string): boolean {
    clearTimeout(tooLong)
    if (slots.dev !== server || !server.child) return false
    note(lastLine)
    Object.assign(server, { child: null, state })
    syncWatcher()
    return true
  }

  const tooLong = setTimeout(() => {
    if (!isWaiting()) return
    server.state = 'error'
    const error = `No server URL/port detected within ${START_MS / 1000}s (${plan.label}). The process is still running — check its output in the dev log drawer (or a terminal); if it serves on a fixed port, open it from the ports row, or set a custom preview command in Settings → Preview.`
    note(`[varova] ${error}`)
    tell({ kind: 'log', level: 'warn', text: error })
    tell({ kind: 'dev', state: 'error', error, ws: workspace })
  }, START_MS).unref()

  const streams = [
    { pipe: child.stdout, level: 'info', buffer: new LineBuffer() },
    { pipe: child.stderr, level: 'warn', buffer: new LineBuffer() },
  ] as const
  for (const { pipe, level, buffer } of streams) {
    pipe?.setEncoding('utf8').on('data', (piece: string) => {
      for (const line of buffer.push(piece)) hear(line, level)
    })
  }
  child.on('error', (error) => {
    if (!end('error', `[spawn error: ${error.message}]`)) return
    tell({ kind: 'dev', state: 'error', error: error.message, ws: workspace })
  })
  // Not "exit": what a script leaves behind with "&" is still the server.
  child.on('close', (code) => {
    for (const { level, buffer } of streams) for (const line of buffer.flush()) hear(line, level)
    const state = code === 0 || server.url !== null ? 'stopped' : 'error'
    if (!end(state, `[process exited with code ${code}]`)) return
    const url = server.url && { url: server.url }
    tell({ kind: 'dev', state, ...url, lines: server.lines.slice(-3), ws: workspace })
  })
  if (plan.port !== null && !isTaken) void tryPort(plan.port)
}
