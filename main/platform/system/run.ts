import { spawn } from 'node:child_process'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Done } from '../types.ts'

export interface Ran {
  code: number
  out: string
  err: string
}

export interface RunOptions {
  input?: string
  env?: Record<string, string>
  /** Killed then. Without it the program may wait for a user as long as it likes. */
  timeoutMs?: number
}

/** Rejects when the program can't be started or doesn't end in time; its exit code is the caller's to judge. */
export async function run(program: string, args: string[], options: RunOptions = {}): Promise<Ran> {
  const { code, bytes, err } = await runForBytes(program, args, options)
  return { code, out: bytes.toString().replace(/\r?\n$/, ''), err }
}

/** The same, for a program that prints a picture. */
export function runForBytes(
  program: string,
  args: string[],
  { input = '', env = {}, timeoutMs }: RunOptions = {},
): Promise<Omit<Ran, 'out'> & { bytes: Buffer }> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      windowsHide: true,
      ...(timeoutMs && { timeout: timeoutMs, killSignal: 'SIGKILL' }),
    })
    const out: Buffer[] = []
    let err = ''
    child.stdout.on('data', (chunk) => out.push(chunk))
    child.stderr.setEncoding('utf8').on('data', (text) => (err += text))
    child.on('error', reject)
    child.on('close', (code, signal) => {
      if (signal === 'SIGKILL' && timeoutMs) reject(new Error(`${program} does not answer`))
      else resolve({ code: code ?? -1, bytes: Buffer.concat(out), err: err.trim() })
    })
    child.stdin.on('error', () => {})
    child.stdin.end(input)
  })
}

/** For programs whose answer is their exit code. */
export async function done(program: string, args: string[], options: RunOptions = {}): Promise<Done> {
  try {
    const { code, err } = await run(program, args, options)
    return code === 0 ? { ok: true } : { ok: false, error: err || `${program} ended with code ${code}` }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/**
 * Gives a text to a program that leaves a part of itself behind to serve it, such as the clipboard's. That part keeps
 * the output open, so nobody listens to it.
 */
export function handOver(
  program: string,
  args: string[],
  input: string,
  timeoutMs: number,
  env: Record<string, string> = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      stdio: ['pipe', 'ignore', 'ignore'],
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
    })
    child.on('error', reject)
    child.on('exit', (code) =>
      code === 0
        ? resolve()
        : reject(
            new Error(code === null ? `${program} does not answer` : `${program} ended with code ${code}`),
          ),
    )
    child.stdin.on('error', () => {})
    child.stdin.end(input)
  })
}

const SOON_MS = 3000

/** Starts a program that may stay open for hours. Still running after a moment means that it worked. */
export function launch(program: string, args: string[]): Promise<Done> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' })
    const timer = setTimeout(resolve, SOON_MS, { ok: true })
    child.on('error', ({ message }) => end({ ok: false, error: message }))
    child.on('exit', (code) =>
      end(code ? { ok: false, error: `${program} ended with code ${code}` } : { ok: true }),
    )
    child.unref()
    function end(outcome: Done): void {
      clearTimeout(timer)
      resolve(outcome)
    }
  })
}
