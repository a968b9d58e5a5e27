/**
 * When something was last heard, moved on by the time for which the machine slept: then nobody could be heard. A sleep
 * shows in a look that comes later after the one before than it ever does while the machine is awake.
 */
export function withoutSleep(lastSign: number, lastLook: number, longestGapMs: number): number {
  const now = Date.now()
  const gap = now - lastLook
  return gap > longestGapMs ? Math.min(now, lastSign + gap) : lastSign
}
