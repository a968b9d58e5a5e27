import type { Run } from '../run/run.ts'

/**
 * Waits for whatever is not a model's answer: a tool, a command of the engine's own, a silent pass. The page takes a
 * quiet run for a stalled one, so it is told every second that this one goes on.
 */
export async function whileBeating<T>(run: Pick<Run, 'sink'>, work: Promise<T>): Promise<T> {
  const stop = startHeartbeat(run)
  try {
    return await work
  } finally {
    stop()
  }
}

/** Returns what ends it. */
export function startHeartbeat(
  { sink }: Pick<Run, 'sink'>,
  phase: 'streaming' | 'compacting' = 'streaming',
): () => void {
  const timer = setInterval(() => sink.emit({ type: 'heartbeat', phase }), 1000).unref()
  return () => clearInterval(timer)
}
