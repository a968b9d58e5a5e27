const FRAME_MS = 1000 / 60

/**
 * How many more characters of a streamed text to show in this frame: about half of what waits, so that bursts look
 * like a steady hand. The result may have a fraction; whoever keeps the position keeps it.
 */
export function revealStep(backlog: number, intervalMs = FRAME_MS): number {
  if (backlog <= 0) return 0
  if (backlog >= 48) return backlog
  const frames = Math.min(15, Math.max(0.25, intervalMs / FRAME_MS))
  return Math.min(backlog, Math.max(4 * frames, backlog * (1 - 0.45 ** frames)))
}
