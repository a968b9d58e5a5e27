/** Fires when the work is stopped, or when its time is up. */
export function timeLimit(ms: number, stop: AbortSignal): AbortSignal {
  const limit = AbortSignal.timeout(ms)
  // Node.js 20 forgets a limit that only another signal knows, and the request waits forever.
  limit.addEventListener('abort', () => {})
  return AbortSignal.any([stop, limit])
}
