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
