import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../log/log.ts'
import { redactText } from '../log/redact.ts'
import { assertHardCommandSafe } from '../safety/refused.ts'
import { classifyCommand } from '../safety/risk.ts'
import { programPath } from './programPath.ts'
import { sanitizeSpawnEnv } from './spawnEnv.ts'
import { type ChildEnd, watchChild } from './watchChild.ts'

const DEFAULT_MS = 120_000
const MAX_OUTPUT_CHARS = 100_000
const TRUNCATED = '\n… [output truncated]'

export interface CapturedRun {
  /** Both streams as they came, cut at the limit, and how the run ended when it was not by itself. */
  output: string
  /** The command's own; -1 when it was refused, did not start, ran out of time or was aborted. */
  exitCode: number
}

/** Runs a shell command line to its end. Never rejects. */
export async function runCaptured(
  command: string,
  cwd: string,
  timeoutMs = DEFAULT_MS,
  { signal, maxOutput = MAX_OUTPUT_CHARS }: { signal?: AbortSignal; maxOutput?: number } = {},
): Promise<CapturedRun> {
  const folder = cwd.trim() ? cwd : platform().paths.home()
  try {
    assertHardCommandSafe(command)
  } catch (refusal) {
    return { output: messageOf(refusal), exitCode: -1 }
  }
  logStart(command, folder)

  const budget = Math.min(Math.max(timeoutMs || DEFAULT_MS, 1000), 600_000)
  const collected = new CappedText(Math.max(1, maxOutput))
  const end = await watchChild(() => startShell(command, folder), {
    timeoutMs: budget,
    signal,
    onText: (text) => collected.add(text),
  })
  return {
    output: collected.text() + noticeOf(end, budget),
    exitCode: end.reason === 'exit' ? end.code : -1,
  }
}

/**
 * The shell gets the command alone, on lines of its own: a here-document at its end keeps its last line, and the exit
 * code is the command's, however much it prints. Its input is at an end: from an open, silent pipe `rg` and the like
 * would read until the time is up.
 */
function startShell(command: string, cwd: string): ChildProcess {
  const env = sanitizeSpawnEnv({ TERM: 'xterm-256color', FORCE_COLOR: '1' })
  const stdio: StdioOptions = ['ignore', 'pipe', 'pipe']
  if (process.platform === 'win32') {
    const options = { cwd, env, stdio, windowsHide: true, windowsVerbatimArguments: true }
    return spawn(programPath('cmd.exe'), [`/d /s /c "${command}"`], options)
  }
  return spawn('/bin/bash', ['-c', `exec 2>&1\n${command}`], { cwd, env, stdio, detached: true })
}

function noticeOf(end: ChildEnd, budget: number): string {
  switch (end.reason) {
    case 'exit':
      return ''
    case 'timeout':
      return `\n[varova] command timed out after ${budget}ms`
    case 'abort':
      return '\n[varova] command aborted'
    case 'failed':
      return `\r\n[varova] spawn failed: ${end.error}`
  }
}

function logStart(command: string, folder: string): void {
  const id = `captured-${randomUUID().slice(0, 8)}`
  const text = redactText(`${command.slice(0, 2000)} [risk=${classifyCommand(command).level}]`).text.slice(
    0,
    200,
  )
  logLine('info', 'term', `[term] ${id} cwd=${folder} cmd=${text}`)
}

/** Keeps the beginning of a text and says where it was cut. */
class CappedText {
  private kept = ''
  private cut = false
  private readonly limit: number

  constructor(limit: number) {
    this.limit = limit
  }

  add(text: string): void {
    if (this.cut) return
    this.kept += text
    if (this.kept.length <= this.limit) return
    this.cut = true
    this.kept = this.kept.slice(0, Math.max(0, this.limit - 24))
  }

  text(): string {
    return this.cut ? this.kept + TRUNCATED : this.kept
  }
}
