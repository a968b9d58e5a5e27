import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { join } from 'node:path'
import { withTimeout } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { redactText } from '../log/redact.ts'
import { assertHardCommandSafe } from '../safety/refused.ts'
import { classifyCommand } from '../safety/risk.ts'
import { endWithProgram } from '../shell/endWithProgram.ts'
import { endTree } from '../shell/killTree.ts'
import { programPath } from '../shell/programPath.ts'
import { sanitizeSpawnEnv } from '../shell/spawnEnv.ts'
import { safeTerminalCwd } from '../shell/terminalCwd.ts'
import { LogFile } from './logFile.ts'
import { Ring } from './ring.ts'
import { localUrls } from './urls.ts'

const MAX_RUNNING = 8
const MAX_ENDED = 32
const LONGEST_LIFE_MS = 6 * 60 * 60_000
/** Where a server names its address: among the last that it has said. */
const URL_CHARS = 8000
const SHOWN = { least: 200, most: 40_000 }

export interface BackgroundProcess {
  id: string
  /** Without secrets, for people to read. */
  command: string
  cwd: string
  pid: number
  /** Null while it runs; -1 when a signal has ended it. */
  exitCode: number | null
  endedAt: number
}

export interface ProcessOutput extends BackgroundProcess {
  output: string
  /** There was more than fits. */
  truncated: boolean
  /** The addresses on this machine that it has named of late. */
  urls: string[]
}

interface Started extends BackgroundProcess {
  child: ChildProcess
  ring: Ring
  ended: Promise<unknown>
}

/** In the order in which they were started. */
const processes = new Map<string, Started>()
/** Being started, and so not among the others yet. */
let starting = 0

/** `ended` resolves when the process has ended. */
type Start = { ok: true; id: string; ended: Promise<unknown> } | { ok: false; error: string }

/** Starts a command that goes on by itself, until it is stopped or the program ends. */
export async function start(command: string, cwd: string): Promise<Start> {
  if (!command.trim()) return { ok: false, error: 'COMMAND_REQUIRED' }
  try {
    assertHardCommandSafe(command)
    const folder = await safeTerminalCwd(cwd).catch((error) => {
      throw new Error(`CWD_NOT_ALLOWED: ${messageOf(error)}`)
    })
    if (list().filter(isRunning).length + starting >= MAX_RUNNING) {
      throw new Error(
        `background process limit reached (${MAX_RUNNING} running). Stop one with stop_process before starting another.`,
      )
    }
    starting++
    try {
      const child = startShell(command, folder)
      await once(child, 'spawn')
      return { ok: true, ...follow(child, command, folder) }
    } finally {
      starting--
    }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/**
 * It waits for what the command leaves behind with "&", which would otherwise belong to nobody. No login shell: the
 * user's profile would bring the secrets back that the environment has been freed of.
 */
const SCRIPT = 'exec 2>&1; c=$1; set --; eval "$c"\nc=$?; wait; exit $c'

function startShell(command: string, cwd: string): ChildProcess {
  const env = sanitizeSpawnEnv({ TERM: 'xterm-256color', FORCE_COLOR: '0', npm_config_yes: 'true' })
  const options: SpawnOptions = { cwd, env, stdio: ['ignore', 'pipe', 'pipe'] }
  if (process.platform === 'win32') {
    const hidden = { ...options, windowsHide: true, windowsVerbatimArguments: true }
    return spawn(programPath('cmd.exe'), [`/d /s /c "${command}"`], hidden)
  }
  return spawn('/bin/bash', ['-c', SCRIPT, 'bash', command], { ...options, detached: true })
}

function follow(child: ChildProcess, command: string, cwd: string): Pick<Started, 'id' | 'ended'> {
  endWithProgram(child)
  const id = `bg-${randomUUID().slice(0, 8)}`
  const ring = new Ring()
  const log = new LogFile(join(platform().paths.userData(), 'process-logs', `${id}.log`))
  const add = (text: string) => {
    ring.add(text)
    log.add(text)
  }
  const startedAt = Date.now()
  const shown = redactText(command).text
  add(`[varova] started ${id}: ${shown}\n[varova] cwd: ${cwd} [risk=${classifyCommand(command).level}]\n\n`)
  for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', add)

  const tooOld = setTimeout(() => endTree(child), LONGEST_LIFE_MS).unref()
  // It has started, so this can only be a signal that did not reach it.
  child.on('error', () => {})
  const closed = new Promise<number>((resolve) => child.once('close', (code) => resolve(code ?? -1)))
  const ended = closed.then((exitCode) => {
    clearTimeout(tooOld)
    Object.assign(started, { exitCode, endedAt: Date.now() })
    const seconds = Math.round((Date.now() - startedAt) / 1000)
    add(`\n[varova] process exited with code ${exitCode} after ${seconds}s\n`)
    forgetOldest()
    return log.end()
  })
  const view = { id, command: shown.slice(0, 300), cwd, pid: child.pid ?? 0, exitCode: null, endedAt: 0 }
  const started: Started = { ...view, child, ring, ended }
  processes.set(id, started)
  return started
}

function forgetOldest(): void {
  const ended = [...processes.values()].filter((each) => !isRunning(each))
  ended.sort((one, other) => one.endedAt - other.endedAt)
  for (const { id } of ended.slice(0, -MAX_ENDED)) processes.delete(id)
}

/** What a process has said since the last call; null when there is no such process. */
export function read(id: string, chars = 6000): ProcessOutput | null {
  const found = processes.get(id)
  if (!found) return null
  const { text, truncated } = found.ring.readNew(shownChars(chars))
  const { command, cwd, pid, exitCode, endedAt, ring } = found
  const urls = localUrls(ring.tail(URL_CHARS))
  return { id, command, cwd, pid, exitCode, endedAt, output: text || '(no new output)', truncated, urls }
}

/** The end of what a process has said, read or not. */
export const tail = (id: string, chars = 3000): string | null =>
  processes.get(id)?.ring.tail(shownChars(chars)) ?? null

/** Ends a process with all that it has started; false when there is no such process. */
export function stop(id: string): boolean {
  const found = processes.get(id)
  if (found && isRunning(found)) endTree(found.child)
  return found !== undefined
}

/** The newest first. */
export const list = (): BackgroundProcess[] => [...processes.values()].reverse()

/** Ends every background process, with all that it has started. */
export async function stopAll(): Promise<void> {
  const all = [...processes.values()]
  for (const { id } of all) stop(id)
  processes.clear()
  await withTimeout(Promise.all(all.map(({ ended }) => ended)), 1000, 'LATE').catch(() => {})
}

export const isRunning = ({ exitCode }: BackgroundProcess): boolean => exitCode === null

const shownChars = (asked: number): number => Math.min(Math.max(asked, SHOWN.least), SHOWN.most)
