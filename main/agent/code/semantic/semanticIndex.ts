import { statSync } from 'node:fs'
import { join } from 'node:path'
import { takingTurns } from '../../../../shared/base/async.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { looksLikeSecretFile } from '../../../../shared/workspace/secretFiles.ts'
import { readFolderFile } from '../../../services/files/folderFile.ts'
import { readLearnedFile, writeLearnedFile } from '../../../services/files/learnedFile.ts'
import { type WalkedFile, walk } from '../index/walk.ts'
import { extensionOf } from '../symbols/languages.ts'
import { type Chunk, chunkText } from './chunks.ts'
import { type Embedder, embed, embedHere, LOCAL, likeness, type Vector } from './embed.ts'

const NAME = 'semantic-index.json'
const MAX_BYTES = 512 * 1024
/** Of the index itself: 50 MB for 2,000 files. No text can be longer. */
const MAX_FILE = 500 * 1024 * 1024
const RETRY_MS = 5 * 60_000
const LEAST_SCORE = 0.02
const MAX_HITS = 20

const SKIPPED = new Set(
  'node_modules .git dist build out target __pycache__ .venv venv coverage .varova .next .nuxt vendor'.split(
    ' ',
  ),
)
const EXTENSIONS = new Set(
  'ts tsx js jsx mjs cjs py go rs java c h cpp hpp cs rb php swift kt scala sh ps1 sql md json yaml yml toml'.split(
    ' ',
  ),
)

/** As the file keeps it. */
interface IndexedChunk extends Chunk {
  vec: Vector
  /** Below the workspace, with "/" on every system. */
  rel: string
  mtimeMs: number
  size: number
}

export interface Hit extends Chunk {
  path: string
  /** How alike query and text are, up to 1. */
  score: number
}

export interface SemanticAnswer {
  hits: Hit[]
  files: number
  /** Why there could be more to find; null when all was searched. */
  fault: string | null
  /** Why the index will have to be made again. */
  unsaved: string | null
}

/** Finds texts of a workspace by their meaning. What it has learned is kept in the workspace. */
export class SemanticIndex {
  #chunks: IndexedChunk[] = []
  #files = new Map<string, WalkedFile>()
  /** Who has made all of the vectors. */
  #engine: Pick<Embedder, 'engine' | 'id'> = LOCAL
  /** When the provider is asked again, after it has failed. */
  #retryAt = 0
  #fault: string | null = null
  #isPartial = false
  #unsaved: string | null = null
  /** The state of the file that we know. */
  #stamp = ''
  #inTurn = takingTurns()

  constructor(private readonly root: string) {}

  /** Reads what has changed, then searches; one question after another. Never rejects. */
  search(query: string, limit: number, embedder: Embedder): Promise<SemanticAnswer> {
    return this.#inTurn(async () => {
      const failure = await this.#update(embedder).catch(messageOf)
      return this.#answer(query, limit, embedder, failure ?? null)
    })
  }

  async #answer(
    query: string,
    limit: number,
    embedder: Embedder,
    failure: string | null,
  ): Promise<SemanticAnswer> {
    const [files, unsaved] = [this.#files.size, this.#unsaved]
    const tooMany = this.#isPartial ? `PARTIAL — only the first ${files} files are indexed` : null
    const fault = failure ?? this.#fault ?? tooMany
    const [vector] = await embed([query], this.#engine.engine === 'local' ? LOCAL : embedder).catch(
      (error) => [messageOf(error)],
    )
    if (typeof vector === 'string' || !vector) return { hits: [], files, fault: vector ?? fault, unsaved }
    const hits = this.#chunks
      .map((chunk) => ({ chunk, score: likeness(vector, chunk.vec) }))
      .sort((a, b) => b.score - a.score)
      .slice(0, Math.max(1, Math.min(MAX_HITS, limit)))
      .filter(({ score }) => score > LEAST_SCORE)
      .map(({ chunk: { rel, startLine, endLine, text }, score }) => ({
        path: rel,
        startLine,
        endLine,
        text,
        score,
      }))
    return { hits, files, fault, unsaved }
  }

  async #update(embedder: Embedder): Promise<void> {
    this.#load()
    const now = Date.now()
    // The index stays as it is until then, and what changes meanwhile is read here.
    const isWaiting = embedder.engine === 'provider' && now < this.#retryAt
    const maker = isWaiting ? LOCAL : embedder
    const isOther = this.#engine.id !== maker.id
    if (!isWaiting) [this.#fault, this.#retryAt] = [null, 0]

    const walked = walk(this.root, {
      enters: isIndexed,
      takes: (name) => isIndexed(name) && EXTENSIONS.has(extensionOf(name)),
      maxBytes: MAX_BYTES,
    })
    this.#isPartial = walked.isPartial
    const isKnown = ({ path, mtimeMs, size }: WalkedFile) => {
      const known = isOther ? undefined : this.#files.get(path)
      return known?.mtimeMs === mtimeMs && known.size === size
    }
    const files = new Map(walked.files.map((file) => [file.path, file]))
    const changed = walked.files.filter((file) => !isKnown(file))
    if (changed.length === 0 && files.size === this.#files.size && !isOther) return

    const stale = new Set(changed.map(({ path }) => path))
    const kept = isOther ? [] : this.#chunks.filter(({ rel }) => files.has(rel) && !stale.has(rel))
    const fresh = changed.flatMap((file) => this.#chunksOf(file))
    try {
      const vectors = await embed(textsOf(fresh), maker)
      this.#chunks = [...kept, ...withVectors(fresh, vectors)]
      this.#engine = maker
    } catch (error) {
      // Vectors of two makers cannot be compared, so the older texts get new ones as well.
      const all = [...kept, ...fresh]
      this.#chunks = withVectors(all, textsOf(all).map(embedHere))
      this.#engine = LOCAL
      this.#fault = messageOf(error)
      this.#retryAt = now + RETRY_MS
    }
    this.#files = files
    await this.#persist(now)
  }

  #chunksOf({ path, mtimeMs, size }: WalkedFile): Omit<IndexedChunk, 'vec'>[] {
    // Its texts would be copied, and perhaps sent away.
    if (looksLikeSecretFile(path)) return []
    const text = readFolderFile(this.root, path, MAX_BYTES)?.bytes.toString('utf8') ?? ''
    if (text.includes('\0')) return []
    return chunkText(text).map((chunk) => ({ ...chunk, rel: path, mtimeMs, size }))
  }

  /** It is large: what this process has written itself is not read again. */
  #load(): void {
    const stamp = this.#stampNow()
    if (stamp === this.#stamp) return
    this.#stamp = stamp
    const record = parseRecord(readLearnedFile(this.root, NAME, MAX_FILE))
    const chunks = listOf(record?.chunks, readChunk)
    const files = listOf(record?.files, readFile)
    // A damaged one is built anew.
    if (!record || !chunks || !files) return
    this.#chunks = chunks
    this.#files = new Map(files.map((file) => [file.path, file]))
    this.#engine = {
      engine: record.engine === 'provider' ? 'provider' : 'local',
      id: String(record.engineId),
    }
    this.#retryAt = Number(record.retryProviderAt) || 0
  }

  /** Searching goes on when it cannot be written. */
  async #persist(updatedAt: number): Promise<void> {
    const record = {
      engine: this.#engine.engine,
      engineId: this.#engine.id,
      chunks: this.#chunks.map((chunk) => ({ ...chunk, vec: Array.from(chunk.vec, shortened) })),
      files: [...this.#files.values()].map(({ path, mtimeMs, size }) => ({ rel: path, mtimeMs, size })),
      updatedAt,
      ...(this.#retryAt > 0 && { retryProviderAt: this.#retryAt }),
    }
    try {
      await writeLearnedFile(this.root, NAME, JSON.stringify(record))
      this.#unsaved = null
    } catch (error) {
      this.#unsaved = messageOf(error)
    }
    this.#stamp = this.#stampNow()
  }

  #stampNow(): string {
    const stat = statSync(join(this.root, '.varova', NAME), { throwIfNoEntry: false })
    return stat ? `${stat.mtimeMs} ${stat.size}` : ''
  }
}

const isIndexed = (name: string): boolean => !name.startsWith('.') && !SKIPPED.has(name)
const textsOf = (chunks: readonly Chunk[]): string[] => chunks.map(({ text }) => text)
const shortened = (value: number): number => Math.round(value * 10_000) / 10_000

const withVectors = (
  chunks: readonly Omit<IndexedChunk, 'vec'>[],
  vectors: readonly Vector[],
): IndexedChunk[] =>
  chunks.map(({ startLine, endLine, text, rel, mtimeMs, size }, at) => ({
    startLine,
    endLine,
    text,
    vec: vectors[at] ?? new Float32Array(),
    rel,
    mtimeMs,
    size,
  }))

/** Null when the value is no list, or something in it is not what it should be. */
function listOf<T>(value: unknown, read: (item: Record<string, unknown>) => T | null): T[] | null {
  if (!Array.isArray(value)) return null
  const items = value.map((item) => (isRecord(item) ? read(item) : null))
  return items.every((item) => item !== null) ? items : null
}

function readFile({ rel, mtimeMs, size }: Record<string, unknown>): WalkedFile | null {
  if (typeof rel !== 'string' || typeof mtimeMs !== 'number' || typeof size !== 'number') return null
  return { path: rel, mtimeMs, size }
}

function readChunk({ startLine, endLine, text, vec, ...file }: Record<string, unknown>): IndexedChunk | null {
  const from = readFile(file)
  if (!from || typeof text !== 'string' || !Array.isArray(vec)) return null
  if (typeof startLine !== 'number' || typeof endLine !== 'number') return null
  const { path: rel, mtimeMs, size } = from
  return { startLine, endLine, text, vec: Float32Array.from(vec), rel, mtimeMs, size }
}
