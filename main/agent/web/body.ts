/** As much of a response as is needed to read it. */
export interface Readable {
  body: AsyncIterable<Uint8Array> | null
}

export interface CappedBody {
  text: string
  /** As many as were kept. */
  bytes: number
  /** Whether the body went on. */
  truncated: boolean
}

/** The beginning of a text, however long it is. A failure while reading is the caller's. */
export async function readBodyCapped(response: Readable, cap: number): Promise<CappedBody> {
  const { chunks, truncated } = await readUpTo(response, cap)
  const kept = Buffer.concat(chunks)
  return { text: new TextDecoder().decode(kept, { stream: truncated }), bytes: kept.length, truncated }
}

/** The whole body in pieces, or null when it is longer than allowed. A failure while reading is the caller's. */
export async function readBodyWithin(response: Readable, cap: number): Promise<Uint8Array[] | null> {
  const { chunks, truncated } = await readUpTo(response, cap)
  return truncated ? null : chunks
}

async function readUpTo({ body }: Readable, cap: number) {
  const chunks: Uint8Array[] = []
  let room = cap
  for await (const chunk of body ?? []) {
    if (chunk.length > 0) chunks.push(chunk.subarray(0, room))
    // Leaving the loop ends the transfer.
    if (chunk.length > room) return { chunks, truncated: true }
    room -= chunk.length
  }
  return { chunks, truncated: false }
}
