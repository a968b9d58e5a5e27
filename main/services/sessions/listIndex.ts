import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { SessionMeta } from '../../../shared/session.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../files/atomicWrite.ts'
import { readJson } from '../files/jsonStore.ts'
import { logOnce } from '../log/logOnce.ts'

/** What the list shows of a session, and how its file was then. */
interface Row {
  file: string
  meta: SessionMeta
}
type Index = Readonly<Record<string, Row>>

/** Files looked at at the same time. */
const LOOKS = 8

/** Beside the folder of the sessions, which holds nothing else. */
const indexPath = () => join(platform().paths.userData(), 'session-list.json')

/**
 * The rows of these sessions. Conversations can be long, so `read` is asked only for those whose file has changed since
 * the last time. A missing or damaged index is made anew.
 */
export async function indexedMetas(
  sessions: readonly { id: string; path: string }[],
  read: (id: string) => Promise<SessionMeta | null>,
): Promise<SessionMeta[]> {
  const known = readIndex()
  let isNew = false
  const rows = await mapLimited(sessions, LOOKS, async ({ id, path }): Promise<[string, Row][]> => {
    // Before the file is read: a change that comes in between is seen the next time.
    const file = await stateOf(path)
    const row = Object.hasOwn(known, id) ? known[id] : undefined
    if (row && row.file === file) return [[id, row]]
    const meta = await read(id)
    isNew ||= meta !== null
    return meta ? [[id, { file, meta }]] : []
  })
  const index = Object.fromEntries(rows.flat())
  if (isNew || Object.keys(known).length !== Object.keys(index).length) await writeIndex(index)
  return Object.values(index).map(({ meta }) => meta)
}

/** A deleted conversation leaves no title behind. */
export async function forgetMeta(id: string): Promise<void> {
  const { [id]: gone, ...others } = readIndex()
  if (gone) await writeIndex(others)
}

/** Another one after each save, which puts a new file in place. */
async function stateOf(path: string): Promise<string> {
  const found = await stat(path).catch(() => null)
  return found ? `${found.ino} ${found.size} ${found.mtimeMs}` : ''
}

function readIndex(): Index {
  try {
    const value = readJson(indexPath())?.value
    const rows = isRecord(value) ? Object.entries(value) : []
    return Object.fromEntries(rows.filter((row): row is [string, Row] => isRow(row[1])))
  } catch {
    return {}
  }
}

const isRow = (value: unknown): boolean =>
  isRecord(value) && typeof value.file === 'string' && isRecord(value.meta)

async function writeIndex(index: Index): Promise<void> {
  try {
    await writeAtomic(indexPath(), JSON.stringify(index))
  } catch (error) {
    logOnce('warn', 'sessions', `the index of the list cannot be written: ${messageOf(error)}`)
  }
}
