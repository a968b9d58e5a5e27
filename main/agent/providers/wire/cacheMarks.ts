/** Tells the provider that the prompt up to here comes again, byte for byte. */
export const CACHE_MARK = { type: 'ephemeral' } as const

export interface Cacheable {
  cache_control?: typeof CACHE_MARK
}

/** A copy of a parsed body without any mark. */
export function stripCacheControl(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(stripCacheControl)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).flatMap(([name, member]) =>
      name === 'cache_control' ? [] : [[name, stripCacheControl(member)]],
    ),
  )
}
