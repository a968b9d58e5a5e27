import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { redactKeys } from '../../providers/redactKeys.ts'

/** Makes vectors of texts. Those of two ids cannot be compared. */
export type Embedder =
  | { engine: 'local'; id: string }
  | {
      engine: 'provider'
      id: string
      url: string
      key: string | undefined
      model: string
      dims: number | undefined
      batchSize: number
      timeoutMs: number
    }

type Provider = Extract<Embedder, { engine: 'provider' }>

/** Of unit length, or all zeros. */
export type Vector = Float32Array

export const LOCAL: Embedder = { engine: 'local', id: 'local:fnv1a-256:v1' }

const DIMENSIONS = 256
const MAX_CACHED = 4000
const MAX_WORDS = 200_000
const MAX_REASON = 160

export const embed = async (texts: readonly string[], embedder: Embedder): Promise<Vector[]> =>
  embedder.engine === 'local' ? texts.map(embedHere) : embedThere(texts, embedder)

/** Where each word goes, with its sign: the words of a text repeat, and so do those of a project. */
const places = new Map<string, number>()

/** Every word of a text adds to one of 256 places, or takes from it. */
export function embedHere(text: string): Vector {
  const vector = new Float32Array(DIMENSIONS)
  for (const word of text.toLowerCase().match(/[a-z0-9_\u0600-\u06ff]+/g) ?? []) {
    let place = places.get(word)
    if (place === undefined) {
      if (places.size >= MAX_WORDS) places.clear()
      const hash = fnv1a(word)
      // A place is never 0, which has no sign.
      place = ((hash % DIMENSIONS) + 1) * (fnv1a('#', hash) % 2 === 1 ? 1 : -1)
      places.set(word, place)
    }
    const at = Math.abs(place) - 1
    vector[at] = (vector[at] ?? 0) + Math.sign(place)
  }
  return unit(vector)
}

/** Of a text, or of one that begins with what `start` is the hash of. Takes UTF-16 units, not bytes. */
function fnv1a(text: string, start = 0x811c9dc5): number {
  let hash = start
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193)
  return hash >>> 0
}

function unit(vector: Vector): Vector {
  const length = Math.hypot(...vector) || 1
  return vector.map((value) => value / length)
}

/** How alike two texts are, from -1 to 1. */
export function likeness(a: Vector, b: Vector): number {
  let sum = 0
  for (let at = Math.min(a.length, b.length) - 1; at >= 0; at -= 1) sum += (a[at] ?? 0) * (b[at] ?? 0)
  return sum
}

/** By engine and text. */
const cache = new Map<string, Vector>()

async function embedThere(texts: readonly string[], provider: Provider): Promise<Vector[]> {
  const keyOf = (text: string) => `${provider.id}\0${text}`
  const vectors = new Map(texts.map((text) => [text, cache.get(keyOf(text))]))
  const missing = [...vectors].flatMap(([text, vector]) => (vector ? [] : [text]))
  for (let from = 0; from < missing.length; from += provider.batchSize) {
    const batch = missing.slice(from, from + provider.batchSize)
    for (const [at, vector] of (await ask(batch, provider)).entries()) {
      const text = batch[at] ?? ''
      vectors.set(text, vector)
      if (cache.size > MAX_CACHED) cache.clear()
      cache.set(keyOf(text), vector)
    }
  }
  const made = texts.map((text) => vectors.get(text) ?? new Float32Array())
  if (made.some(({ length }) => length === 0 || length !== made[0]?.length))
    throw new Error('embeddings: vectors of different lengths')
  return made
}

async function ask(input: readonly string[], provider: Provider): Promise<Vector[]> {
  const { url, key, model, dims, timeoutMs } = provider
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) },
    body: JSON.stringify({ model, input, ...(dims && { dimensions: dims }) }),
    signal: AbortSignal.timeout(timeoutMs),
    // A redirect would hand the key to another host.
    redirect: 'manual',
  }).catch((error) => {
    throw new Error(`embeddings: ${redactKeys(messageOf(error.cause ?? error), key)}`)
  })
  const answer = await response.text()
  if (!response.ok) {
    throw new Error(`embeddings HTTP ${response.status}: ${redactKeys(answer, key).slice(0, MAX_REASON)}`)
  }
  const data = parseRecord(answer)?.data
  const rows = (Array.isArray(data) ? data : []).filter(isRecord)
  if (rows.length !== input.length) throw new Error('embeddings: row count mismatch')
  return rows.sort((a, b) => Number(a.index) - Number(b.index)).map(({ embedding }) => vectorOf(embedding))
}

function vectorOf(embedding: unknown): Vector {
  const vector = Float32Array.from(Array.isArray(embedding) ? embedding : [])
  if (!vector.every(Number.isFinite)) throw new Error('embeddings: a vector holds no numbers')
  return unit(vector)
}
