import type { ChildProcess } from 'node:child_process'
import { constants } from 'node:os'
import { killTree } from './killTree.ts'

/** A descendant that left the process group can hold the pipes open: the end is not waited for longer. */
const AFTER_KILL_MS = 1500

export type ChildEnd =
  | { reason: 'exit'; code: number }
  | { reason: 'timeout' }
  | { reason: 'abort' }
  | { reason: 'failed'; error: string }

export interface ChildWatch {
  timeoutMs: number
  signal?: AbortSignal | undefined
  /** How long a child that has to go may take to clean up. Without it, it is killed at once. */
  graceMs?: number | undefined
  /** Decoded output in the order in which it arrives. */
  onText(text: string, stream: 'stdout' | 'stderr'): void
}

/** Starts a child with piped output and follows it to its end, which comes once and never as a rejection. */
export function watchChild(start: () => ChildProcess, watch: ChildWatch): Promise<ChildEnd> {
  return new Promise((resolve) => {
    let child: ChildProcess
    try {
      child = start()
    } catch (error) {
      resolve({ reason: 'failed', error: String(error) })
      return
    }

    let killedFor: 'timeout' | 'abort' | null = null
    let watchdog: NodeJS.Timeout | undefined

    function end(reason: 'timeout' | 'abort'): void {
      if (killedFor) return
      killedFor = reason
      if (watch.graceMs) {
        killTree(child, 'SIGTERM')
        watchdog = setTimeout(() => kill(reason), watch.graceMs).unref()
      } else kill(reason)
    }
    function kill(reason: 'timeout' | 'abort'): void {
      killTree(child)
      watchdog = setTimeout(() => finish({ reason }), AFTER_KILL_MS).unref()
    }
    const onAbort = () => end('abort')

    function finish(end: ChildEnd): void {
      clearTimeout(timer)
      clearTimeout(watchdog)
      watch.signal?.removeEventListener('abort', onAbort)
      for (const pipe of [child.stdin, child.stdout, child.stderr]) pipe?.destroy()
      resolve(end)
    }

    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream]?.setEncoding('utf8').on('data', (text: string) => watch.onText(text, stream))
    }
    // Whoever writes to a program that has already gone gets its exit code, not a broken pipe.
    child.stdin?.on('error', () => {})
    child.on('error', (error) => finish({ reason: 'failed', error: String(error) }))
    child.on('close', (code, signal) => {
      finish(killedFor ? { reason: killedFor } : { reason: 'exit', code: code ?? codeOfSignal(signal) })
    })

    const timer = setTimeout(() => end('timeout'), watch.timeoutMs).unref()
    if (watch.signal?.aborted) onAbort()
    else watch.signal?.addEventListener('abort', onAbort, { once: true })
  })
}

/** What a shell reports for a command that a signal ended; a shell often replaces itself by its last command. */
function codeOfSignal(signal: NodeJS.Signals | null): number {
  return signal ? 128 + constants.signals[signal] : -1
}
