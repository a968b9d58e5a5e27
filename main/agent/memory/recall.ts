/*
 * Finds past conversations and learned patterns that share words with a question. The question
 * becomes search terms, the index is brought up to date, and each conversation is scored by its
 * best message. Pattern hits join the same list before it is sorted and cut. The index stays in
 * memory between questions, so only files whose stamp has changed are read again.
 */
import { readFile, stat } from 'node:fs/promises'
import { setImmediate as breath } from 'node:timers/promises'
import { mapLimited, withTimeout } from '../../../shared/base/async.ts'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { logLine } from '../../services/log/log.ts'
import { perSession } from '../../services/perSession.ts'
import { withoutSecrets } from '../../services/safety/credentials.ts'
import { fileOf, sessionIds } from '../../services/sessions/store.ts'
import { searchTerms } from './facts.ts'
import { loadDNA } from './userModel/store.ts'

export interface RecallHit {
  /** "dna" for what the user model knows. */
  sessionId: string
  sessionTitle: string
  timestamp: number
  excerpt: string
  /**
   * Conversations and patterns are ranked together by it, though computed differently: a pattern
   * gets between 0.5 and 1.5, a conversation has no such ceiling.
   */
  score: number
}

interface IndexedSession {
  /** Of the file: another one after each save. */
  stamp: string
  title: string
  timestamp: number
  docs: { text: string; weight: number }[]
}

/**
 * So many files are asked for their time; only the newest MAX_SESSIONS of them are read.
 */
const MAX_LOOKED_AT = 1000
const MAX_SESSIONS = 200
/**
 * Checked after reading but before parsing, which is the step it spares.
 */
const MAX_FILE_CHARS = 8 * 1024 * 1024
const MAX_MESSAGES = 300
const READS = 8
const LONGEST_MS = 15_000

/** It goes with its conversation, like everything that is remembered of one. */
const index = perSession<IndexedSession>()

/**
 * The past conversations and patterns of the user that fit a question, best first. The conversation that asks is left
 * out: it would find its own question. Never fails.
 */
export async function recallMemory(
  workspace: string | undefined,
  query: string,
  limit = 4,
  asking = '',
): Promise<RecallHit[]> {
  // Without terms nothing could match, so the index is not even refreshed.
  const terms = searchTerms(query)
  if (terms.length === 0) return []
  // 0 and NaN mean the default of 4, -3 becomes 1, 2.7 becomes 2 and 20 becomes 8.
  const most = Math.min(8, Math.max(1, Math.floor(limit || 4)))
  try {
    // The search is handed no signal to stop, so indexing begun here may still serve a later
    // question.
    const hits = await withTimeout(search(workspace, terms, asking), LONGEST_MS, 'The search took too long.')
    return hits.sort((a, b) => b.score - a.score).slice(0, most)
  } catch (error) {
    logLine('warn', 'memory', `Nothing is recalled: ${messageOf(error)}`)
    return []
  }
}

async function search(
  workspace: string | undefined,
  terms: readonly string[],
  asking: string,
): Promise<RecallHit[]> {
  await indexSessions()
  const hits: RecallHit[] = []
  for (const [sessionId, { title, timestamp, docs }] of index) {
    // The default for asking is an empty text, which leaves no conversation out.
    const best = sessionId === asking ? null : bestOf(docs, terms)
    if (best) {
      // Before it is cut: half a key is no longer known for one.
      const text = withoutSecrets(best.text) ?? '(not shown: it tells a credential)'
      hits.push({
        sessionId,
        sessionTitle: withoutSecrets(title) ?? 'Untitled',
        timestamp,
        excerpt: excerptAround(text, terms),
        score: Math.round(best.score * 100) / 100,
      })
    }
    // A long conversation takes some milliseconds, and the window wants to move.
    await breath()
  }
  return [...hits, ...(await patternHits(workspace, terms))]
}

let indexing: Promise<void> | null = null

/** Two questions at once share the work. */
function indexSessions(): Promise<void> {
  // Cleared on failure as well, so that the next question starts afresh instead of getting the old
  // error.
  indexing ??= indexNewest().finally(() => {
    indexing = null
  })
  return indexing
}

async function indexNewest(): Promise<void> {
  const ids = (await sessionIds()).slice(0, MAX_LOOKED_AT)
  const files = await mapLimited(ids, READS, async (id) => {
    // A file may vanish after it was listed; it is then passed over.
    const found = await stat(fileOf(id)).catch(() => null)
    return found ? [{ id, time: found.mtimeMs, stamp: `${found.ino} ${found.size} ${found.mtimeMs}` }] : []
  })
  const newest = files
    .flat()
    .sort((a, b) => b.time - a.time)
    .slice(0, MAX_SESSIONS)
  const isKept = new Set(newest.map(({ id }) => id))
  // Whatever has fallen out of the newest 200 leaves the index, which bounds its size.
  for (const id of index.keys()) if (!isKept.has(id)) index.delete(id)
  await mapLimited(newest, READS, async ({ id, time, stamp }) => {
    // An unchanged file costs one stat and no read.
    if (index.get(id)?.stamp === stamp) return
    const text = await readFile(fileOf(id), 'utf8').catch(() => '')
    // The stamp is older than this text. If a save came between, the next stamp differs and the
    // file is read again.
    const session = text.length > MAX_FILE_CHARS ? null : parseRecord(text)
    if (session) index.set(id, { stamp, ...contentOf(session, time) })
    else index.delete(id)
  })
}

/**
 * A date that Number cannot read gives NaN and falls through: from updatedAt to createdAt, then to
 * the time of the file. Only the last 300 messages count.
 */
function contentOf(session: Record<string, unknown>, time: number): Omit<IndexedSession, 'stamp'> {
  const { title, updatedAt, createdAt, messages } = session
  return {
    title: typeof title === 'string' && title.trim() ? title : 'Untitled',
    timestamp: Number(updatedAt) || Number(createdAt) || time,
    docs: Array.isArray(messages) ? messages.slice(-MAX_MESSAGES).flatMap(docOf) : [],
  }
}

/** What people and the model have said weighs more than what tools have answered. */
function docOf(row: unknown): IndexedSession['docs'] {
  if (!isRecord(row) || typeof row.content !== 'string' || !row.content.trim()) return []
  const { kind, role, content } = row
  // Asked before the role of the assistant, so a tool call it made counts as tool output.
  if (role === 'tool' || kind === 'tool_call' || kind === 'tool_result')
    return [{ text: content.slice(0, 400), weight: 0.6 }]
  return [{ text: content.slice(0, 2000), weight: role === 'assistant' ? 1.2 : 1.3 }]
}

/** The first of the messages that fit best. */
function bestOf(docs: IndexedSession['docs'], terms: readonly string[]) {
  let best: { text: string; score: number } | null = null
  for (const { text, weight } of docs) {
    const said = text.toLowerCase()
    // Splitting gives one piece more than there are matches, so an absent term adds log 1 = 0. The
    // logarithm favours variety: three terms once each add 3 × ln 2 = 2.08, as much as one term
    // seven times, ln 8.
    const score = weight * terms.reduce((sum, term) => sum + Math.log(said.split(term).length), 0)
    // Strictly greater, so a tie keeps the earlier message and a score of 0 leaves null.
    if (score > (best?.score ?? 0)) best = { text, score }
  }
  return best
}

async function patternHits(workspace: string | undefined, terms: readonly string[]): Promise<RecallHit[]> {
  const { patterns } = await loadDNA(workspace)
  return patterns.flatMap(({ text, kind, count, lastSeen }) => {
    const found = countIn(text.toLowerCase(), terms)
    // A third of the terms, rounded up: one of two is enough, but seven need three.
    if (found < Math.max(1, Math.ceil(terms.length / 3))) return []
    const sessionTitle = `DNA pattern (${kind}×${count})`
    // Two of four terms give 0.5 + 0.5 = 1.
    const score = 0.5 + found / terms.length
    return [{ sessionId: 'dna', sessionTitle, timestamp: lastSeen, excerpt: text, score }]
  })
}

/**
 * Counts terms, not occurrences, and a term inside a longer word counts too.
 */
const countIn = (text: string, terms: readonly string[]): number =>
  terms.filter((term) => text.includes(term)).length

const EXCERPT_CHARS = 300
const LEAD = 80
const AROUND = 150

/** Where most of the terms stand close to each other. */
function excerptAround(text: string, terms: readonly string[]): string {
  const said = text.toLowerCase()
  // Stays at the start when no term is found, as happens with the text that stands in for a
  // credential.
  let [place, most] = [0, 0]
  for (const term of terms) {
    // Only the first occurrence of each term is tried as a centre.
    const at = said.indexOf(term)
    const found = at < 0 ? 0 : countIn(said.slice(Math.max(0, at - AROUND), at + AROUND), terms)
    if (found > most) [place, most] = [at, found]
  }
  // A place at 500 shows 420 to 720; one at 50 starts at 0 and gets no leading ellipsis.
  const start = Math.max(0, place - LEAD)
  const end = start + EXCERPT_CHARS
  // Whitespace shrinks after the cut, so the excerpt may be shorter than 300.
  const excerpt = text.slice(start, end).replace(/\s+/g, ' ').trim()
  return `${start > 0 ? '…' : ''}${excerpt}${end < text.length ? '…' : ''}`
}
