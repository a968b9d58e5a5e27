import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import spawn from 'cross-spawn'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { endWithProgram } from '../../services/shell/endWithProgram.ts'
import { killTree } from '../../services/shell/killTree.ts'
import { sanitizeSpawnEnv } from '../../services/shell/spawnEnv.ts'

const KEPT_COMPLAINT = 16_384
const GRACE_MS = 1500

/** A program that we talk with over its standard streams, as long as both want. */
export interface Peer {
  child: ChildProcessWithoutNullStreams
  /** The last that it wrote to its standard error. */
  complaint(): string
  /** Why it has gone: in words when it never started. Never rejects. */
  ended: Promise<PeerEnd>
}

export type PeerEnd = { code: number | null; signal: NodeJS.Signals | null } | { error: string }

const alive = new Set<Peer>()

/**
 * Starts a program by its absolute path, in a process group of its own.
 * @param env the whole environment; our own without its secrets when absent
 */
export function startPeer(
  program: string,
  args: readonly string[],
  { cwd, env = sanitizeSpawnEnv() }: { cwd: string; env?: NodeJS.ProcessEnv },
): Peer {
  const child = spawn(program, [...args], {
    cwd,
    env,
    detached: process.platform !== 'win32',
    windowsHide: true,
    stdio: 'pipe',
  }) as ChildProcessWithoutNullStreams
  endWithProgram(child)
  let complaint = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(-KEPT_COMPLAINT)
  })
  // Whoever writes to a program that has just gone learns it from `ended`.
  child.stdin.on('error', () => {})

  const ended = new Promise<PeerEnd>((resolve) => {
    child.once('error', (error) => resolve({ error: messageOf(error) }))
    child.once('exit', (code, signal) => resolve({ code, signal }))
  })
  const peer = { child, complaint: () => complaint, ended }
  alive.add(peer)
  void ended.then(() => {
    alive.delete(peer)
    // Its helpers may not have noticed.
    killTree(child)
  })
  return peer
}

/** Asks the program to go, and a moment later ends it with everything that it has started. */
export async function endPeer(peer: Peer): Promise<void> {
  if (!alive.has(peer)) return
  const force = setTimeout(() => killTree(peer.child), GRACE_MS)
  killTree(peer.child, 'SIGTERM')
  await peer.ended
  clearTimeout(force)
}

/** For the end of the program. */
export async function endAllPeers(): Promise<void> {
  await Promise.all([...alive].map(endPeer))
}
