/** Tells the provider that the prompt up to here comes again, byte for byte. */
export const CACHE_MARK = { type: 'ephemeral' } as const

export interface Cacheable {
  cache_control?: typeof CACHE_MARK
}
