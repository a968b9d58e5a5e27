import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import type { Turn } from './turn.ts'

/** The scripted model in a process of its own, where its work does not count into what is measured here. */
export async function spawnModelServer(
  turns: readonly Turn[],
): Promise<{ url: string; close(): Promise<void> }> {
  const program = fileURLToPath(new URL('program.js', import.meta.url))
  const child = spawn(process.execPath, [program], { stdio: ['pipe', 'pipe', 'inherit'] })
  const ended = once(child, 'exit')
  child.stdin.write(`${JSON.stringify(turns)}\n`)
  const first = await Promise.race([once(createInterface(child.stdout), 'line'), ended])
  if (typeof first[0] !== 'string') throw new Error('The scripted model server did not start.')
  return {
    url: first[0],
    async close() {
      child.stdin.end()
      await ended
    },
  }
}
