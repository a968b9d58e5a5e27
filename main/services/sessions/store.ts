import { randomUUID } from 'node:crypto'
import { readdir, readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { oneLine } from '../../../shared/base/text.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import type { SessionMeta, SessionRecord } from '../../../shared/session.ts'
import { platform } from '../../platform/index.ts'
import { inTurn, writeAtomic } from '../files/atomicWrite.ts'
import { isMissing } from '../files/errorCode.ts'
import { logOnce } from '../log/logOnce.ts'
import { safeId } from './ids.ts'
import { forgetMeta, indexedMetas } from './listIndex.ts'
import { normalizeRecord, titleOf } from './sanitize.ts'

/** More of them take too long to hand over at every change. */
const MAX_LISTED = 300
const MAX_TITLE = 200

const folder = () => join(platform().paths.userData(), 'sessions')
export const fileOf = (id: string) => join(folder(), `${id}.json`)

/** Keeps a session in place of its earlier state. Of two saves at once the last one holds, whole. */
export async function save(session: Partial<SessionRecord>): Promise<SessionMeta> {
  const id = safeId(session.id)
  if (!id) throw new Error('SESSION_ID_REQUIRED')
  const now = Date.now()
  const times = { createdAt: session.createdAt ?? now, updatedAt: session.updatedAt ?? now }
  const record = normalizeRecord(session, { id, ...times })
  await writeAtomic(fileOf(id), JSON.stringify(record))
  const { messages, todos, ...meta } = record
  return meta
}

/** A new session, with what is known of it. */
export async function createSession(given: Partial<SessionRecord> = {}): Promise<SessionRecord> {
  const now = Date.now()
  const session = normalizeRecord(
    { ...given, title: given.title?.trim().slice(0, MAX_TITLE) ?? '' },
    { id: randomUUID(), createdAt: given.createdAt ?? now, updatedAt: given.updatedAt ?? now },
  )
  await save(session)
  return session
}

/** Null when there is no such session, or its file is damaged. */
export async function load(id: string): Promise<SessionRecord | null> {
  const name = safeId(id)
  const raw = name ? await readRecord(name) : null
  if (!name || !raw?.id) return null
  const createdAt = Number(raw.createdAt) || 0
  return normalizeRecord(raw, { id: name, createdAt, updatedAt: Number(raw.updatedAt) || createdAt })
}

/** The sessions that were changed last, newest first. */
export async function list(limit = MAX_LISTED): Promise<SessionMeta[]> {
  const ids = await sessionIds().catch(() => [])
  const metas = await indexedMetas(
    ids.map((id) => ({ id, path: fileOf(id) })),
    async (id) => {
      const raw = await readRecord(id)
      return raw && metaOf(id, raw)
    },
  )
  return metas.sort((one, other) => other.updatedAt - one.updatedAt).slice(0, limit)
}

/** Of every session that is kept, also of one whose file is damaged. */
export async function sessionIds(): Promise<string[]> {
  const files = await readdir(folder()).catch((error) => {
    if (isMissing(error)) return []
    throw error
  })
  return files
    .filter((file) => file.endsWith('.json'))
    .map((file) => file.slice(0, -'.json'.length))
    .filter((id) => safeId(id) === id)
}

/** Whether there was one to delete. A save that had begun is over by then, and doesn't bring it back. */
export async function remove(id: string): Promise<boolean> {
  const name = safeId(id)
  if (!name) return false
  const file = fileOf(name)
  try {
    await inTurn(file, () => unlink(file))
    await forgetMeta(name)
    return true
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}

export async function forkSession(id: string): Promise<Reply<{ sessionId: string }>> {
  const source = await load(id)
  if (!source) return { ok: false, error: 'SESSION_NOT_FOUND' }
  const now = Date.now()
  return replyOf(async () => {
    const copy = await save({
      ...source,
      id: randomUUID(),
      title: `Fork of ${source.title}`,
      createdAt: now,
      updatedAt: now,
      messages: source.messages.map((message) => ({ ...message, streaming: false })),
    })
    return { sessionId: copy.id }
  })
}

export async function renameSession(id: string, title: string): Promise<Reply<{ session: SessionMeta }>> {
  const name = oneLine(title, MAX_TITLE)
  if (!name) return { ok: false, error: 'TITLE_REQUIRED' }
  const session = await load(id)
  if (!session) return { ok: false, error: 'SESSION_NOT_FOUND' }
  return replyOf(async () => ({ session: await save({ ...session, title: name, updatedAt: Date.now() }) }))
}

async function replyOf<Result extends object>(work: () => Promise<Result>): Promise<Reply<Result>> {
  try {
    return { ok: true, ...(await work()) }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** What a session's file holds; null when it cannot be read or is none of ours. */
async function readRecord(id: string): Promise<Partial<SessionRecord> | null> {
  try {
    const raw = parseRecord(await readFile(fileOf(id), 'utf8'))
    if (!raw) logOnce('warn', 'sessions', `${id}.json is damaged and not shown`)
    return raw
  } catch (error) {
    if (!isMissing(error)) logOnce('warn', 'sessions', `${id}.json cannot be read: ${messageOf(error)}`)
    return null
  }
}

function metaOf(id: string, raw: Partial<SessionRecord>): SessionMeta {
  const createdAt = raw.createdAt ?? 0
  return {
    id: raw.id ?? id,
    title: titleOf(raw),
    createdAt,
    updatedAt: raw.updatedAt ?? createdAt,
    ...(raw.workspace && { workspace: raw.workspace }),
    ...(raw.model && { model: raw.model }),
    messageCount: raw.messageCount ?? raw.messages?.length ?? 0,
    totalTokens: raw.totalTokens ?? 0,
    totalCostUsd: raw.totalCostUsd ?? 0,
  }
}
