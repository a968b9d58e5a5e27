import { type ChildProcess, spawn } from 'node:child_process'

/**
 * Ends a child and everything it started. The child leads a process group of its own. Never fails. On Windows nothing
 * can be asked to end by itself, so every signal ends it at once.
 */
export function killTree(child: ChildProcess, signal: NodeJS.Signals = 'SIGKILL'): void {
  const { pid } = child
  if (pid === undefined) return
  if (process.platform === 'win32') {
    spawn('taskkill', ['/pid', String(pid), '/t', '/f'], { windowsHide: true, stdio: 'ignore' }).on(
      'error',
      () => {},
    )
    return
  }
  try {
    process.kill(-pid, signal)
  } catch {
    child.kill(signal)
  }
}
