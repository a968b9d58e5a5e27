import { type ChildProcess, spawn } from 'node:child_process'
import { killTree } from './killTree.ts'

/** Its input ends when we are gone, however that came about. */
const WAIT_AND_KILL = 'read -r _; kill -s KILL -- "-$1"'

/** On Windows, where nobody else watches over them. */
const living = new Set<ChildProcess>()
const endLiving = () => {
  for (const child of living) killTree(child)
}

/**
 * Ends a child and everything it started together with the program, also when that is killed and can do nothing any
 * more. The child leads a process group of its own.
 */
export function endWithProgram(child: ChildProcess): void {
  if (child.pid === undefined) return
  if (process.platform === 'win32') {
    if (living.size === 0) process.on('exit', endLiving)
    living.add(child)
    child.once('close', () => {
      living.delete(child)
      if (living.size === 0) process.off('exit', endLiving)
    })
    return
  }
  const guard = spawn('/bin/sh', ['-c', WAIT_AND_KILL, 'sh', String(child.pid)], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  guard.on('error', () => {})
  guard.unref()
  child.once('close', () => guard.kill('SIGKILL'))
}
