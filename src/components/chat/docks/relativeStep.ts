const MINUTE = 60_000
const STEPS = [
  ['d', 24 * 60 * MINUTE],
  ['h', 60 * MINUTE],
  ['m', MINUTE],
] as const

/** How long ago, in its largest whole unit; null for less than a minute. */
export function relativeStep(ms: number): { count: number; unit: 'd' | 'h' | 'm' } | null {
  const step = STEPS.find(([, length]) => ms >= length)
  return step ? { count: Math.floor(ms / step[1]), unit: step[0] } : null
}
