import spawn from 'cross-spawn'
import { programPath } from './programPath.ts'
import { sanitizeSpawnEnv } from './spawnEnv.ts'
import { watchChild } from './watchChild.ts'

const MAX_OUTPUT = 5 * 1024 * 1024

export interface ProgramOptions {
  cwd: string
  timeoutMs: number
  /** The whole environment; our own without its secrets when absent. */
  env?: NodeJS.ProcessEnv
  /** Characters kept of each stream; the rest is dropped. */
  maxOutput?: number
  /** On Windows the arguments reach the program as they stand, without quotes of ours. */
  verbatim?: boolean
  /** Written to standard input, which is closed then. Without it the program reads an empty one. */
  input?: string
  signal?: AbortSignal | undefined
  /** How long the program may take to clean up when it has to go; without it, it is killed at once. */
  graceMs?: number
  /** Every line of both streams; progress lines that end in a carriage return count too. */
  onLine?(line: string): void
}

export interface ProgramRun {
  /** The exit code; 127 when it did not start, 124 at the time limit, 130 after an abort. */
  code: number
  stdout: string
  /** Ends with the reason when the program did not start. */
  stderr: string
  ended: 'exit' | 'timeout' | 'abort' | 'failed'
  /** Whether some output was dropped. */
  truncated: boolean
}

/** Runs a program with an argument list, never through a shell. Never rejects. */
export async function runProgram(
  program: string,
  args: readonly string[],
  options: ProgramOptions,
): Promise<ProgramRun> {
  const maxOutput = options.maxOutput ?? MAX_OUTPUT
  const kept = { stdout: '', stderr: '' }
  const lines = options.onLine && {
    stdout: lineSplitter(options.onLine),
    stderr: lineSplitter(options.onLine),
  }
  let truncated = false

  const end = await watchChild(
    () => {
      const child = spawn(programPath(program), [...args], {
        cwd: options.cwd,
        env: options.env ?? sanitizeSpawnEnv(),
        detached: process.platform !== 'win32',
        windowsHide: true,
        windowsVerbatimArguments: options.verbatim,
        stdio: [options.input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      })
      child.stdin?.on('error', () => {}).end(options.input)
      return child
    },
    {
      timeoutMs: options.timeoutMs,
      signal: options.signal,
      graceMs: options.graceMs,
      onText(text, stream) {
        const room = maxOutput - kept[stream].length
        if (text.length > room) truncated = true
        kept[stream] += text.slice(0, Math.max(0, room))
        lines?.[stream].push(text)
      },
    },
  )
  lines?.stdout.end()
  lines?.stderr.end()

  const run = { ...kept, ended: end.reason, truncated }
  switch (end.reason) {
    case 'exit':
      return { ...run, code: end.code }
    case 'timeout':
      return { ...run, code: 124 }
    case 'abort':
      return { ...run, code: 130 }
    case 'failed':
      return { ...run, code: 127, stderr: run.stderr + end.error }
  }
}

function lineSplitter(onLine: (line: string) => void) {
  let pending = ''
  return {
    push(text: string) {
      const lines = (pending + text).split(/\r\n|[\r\n]/)
      pending = lines.pop() ?? ''
      for (const line of lines) onLine(line)
    },
    end() {
      if (pending) onLine(pending)
    },
  }
}
