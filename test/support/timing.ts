/** How many milliseconds a piece of work takes. */
export async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The middle one: a moment in which the machine did something else changes nothing. */
export const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

export const ms = (value = 0): string => `${value.toFixed(value < 10 ? 1 : 0)} ms`
