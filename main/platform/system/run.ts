import { spawn } from 'node:child_process'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Done } from '../types.ts'

export interface Ran {
  code: number
  out: string
  err: string
}

/** Rejects when the program can't be started; its exit code is the caller's to judge. */
export function run(
  program: string,
  args: string[],
  { input = '', env = {} }: { input?: string; env?: Record<string, string> } = {},
): Promise<Ran> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { env: { ...process.env, ...env }, windowsHide: true })
    let out = ''
    let err = ''
    child.stdout.setEncoding('utf8').on('data', (text) => (out += text))
    child.stderr.setEncoding('utf8').on('data', (text) => (err += text))
    child.on('error', reject)
    child.on('close', (code) =>
      resolve({ code: code ?? -1, out: out.replace(/\r?\n$/, ''), err: err.trim() }),
    )
    child.stdin.on('error', () => {})
    child.stdin.end(input)
  })
}

/** For programs whose answer is their exit code. */
export async function done(program: string, args: string[], env: Record<string, string> = {}): Promise<Done> {
  try {
    const { code, err } = await run(program, args, { env })
    return code === 0 ? { ok: true } : { ok: false, error: err || `${program} ended with code ${code}` }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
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
