/** The memory behind the bytes in a message, one level deep, which can then move to the other thread without a copy. */
export function bytesIn(message: unknown): ArrayBuffer[] {
  // The values of a long array are all its numbers: listing them takes seconds.
  const isBytes = message instanceof Uint8Array
  const parts = isBytes ? [message] : message && typeof message === 'object' ? Object.values(message) : []
  const whole = parts.filter(
    (part): part is Uint8Array<ArrayBuffer> =>
      // Small pieces lie in memory that they share with others.
      part instanceof Uint8Array && part.length > 0 && part.length === part.buffer.byteLength,
  )
  return [...new Set(whole.map(({ buffer }) => buffer))]
}
