/** The one after it; the first after the last, and for one that is not in the list. */
export function nextInCycle<T>(list: readonly [T, ...T[]], current: unknown): T {
  return list[list.indexOf(current as T) + 1] ?? list[0]
}
