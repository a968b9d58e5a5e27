import { type ChildProcess, spawn } from 'node:child_process'
import { programPath } from './programPath.ts'

/**
 * Ends a child and everything it started. The child leads a process group of its own. Never fails. On Windows nothing
 * can be asked to end by itself, so every signal ends it at once.
 */
export function killTree(child: ChildProcess, signal: NodeJS.Signals = 'SIGKILL'): void {
  const { pid } = child
  if (pid === undefined) return
  try {
    if (process.platform === 'win32') {
      const args = ['/pid', String(pid), '/t', '/f']
      const options = { windowsHide: true, stdio: 'ignore' } as const
      spawn(programPath('taskkill'), args, options).on('error', () => {})
    } else process.kill(-pid, signal)
  } catch {
    child.kill(signal)
  }
}

/** Whatever has left the group may hold the output open: that is waited for no longer than this. */
const AFTER_KILL_MS = 1500

/** The same, and the child's "close" comes in any case. */
export function endTree(child: ChildProcess): void {
  killTree(child)
  setTimeout(() => {
    for (const pipe of [child.stdin, child.stdout, child.stderr]) pipe?.destroy()
  }, AFTER_KILL_MS).unref()
}
