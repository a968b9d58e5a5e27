/*
 * Keeps the library's index in `library.json` in the user data folder: the noted entries and the
 * paths that the user has hidden. Changes go through `changeRegistry`, which applies a step to the
 * items, moves paths in or out of the forgotten list and limits both lists. What is read from the
 * disk is checked entry by entry, so one damaged entry does not cost the others.
 */
import { basename, join, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { LibraryItem } from '../../../shared/learned/library.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../files/jsonStore.ts'
import { steadyStore } from '../files/steadyStore.ts'
import { isLibraryKind } from './kinds.ts'

const MAX_ITEMS = 4000
const MAX_TITLE = 160

interface Registry {
  version: 2
  /** In the order in which they were noted. */
  items: LibraryItem[]
  /** Paths that the user does not want to see. The files themselves stay. */
  forgotten: string[]
}

const store = steadyStore(
  jsonStore<Registry>(
    () => join(platform().paths.userData(), 'library.json'),
    (raw) => (isRecord(raw) ? readRegistry(raw) : null),
    () => ({ version: 2, items: [], forgotten: [] }),
  ),
)

export const registry = (): Registry => store.read()

const NOT_WRITTEN = {
  persisted: false,
  error: 'Library index could not be written to disk; changes last for this session only.',
} as const

/** The items after the change come from `step`; `shown` and `hidden` are paths that leave and join the forgotten. */
export function changeRegistry(
  step: (items: LibraryItem[]) => LibraryItem[],
  { shown = [], hidden = [] }: { shown?: string[]; hidden?: string[] },
): { persisted: true } | typeof NOT_WRITTEN {
  // Paths of both lists are first taken out, then the hidden ones are put at the end. A path that
  // is hidden again therefore stands there once, and as the newest.
  const moved = new Set([...shown, ...hidden])
  // Both lists grow at the end, so cutting from the front drops the oldest: with 4001 items the
  // first one goes.
  const isWritten = store.change(({ items, forgotten }) => ({
    version: 2,
    items: step(items).slice(-MAX_ITEMS),
    forgotten: [...forgotten.filter((path) => !moved.has(path)), ...hidden].slice(-MAX_ITEMS),
  }))
  return isWritten ? { persisted: true } : NOT_WRITTEN
}

/**
 * The time given to the latest entry, shared by all calls of `newItem` in this process.
 */
let lastAt = 0

/** A new entry. Each is later than the one before, so that they keep their order. */
export function newItem(facts: Omit<LibraryItem, 'id' | 'createdAt'>, now = Date.now()): LibraryItem {
  // If `lastAt` is 1000 and the clock still says 1000, or has been set back to 900, the entry gets
  // 1001.
  const createdAt = now > lastAt ? now : lastAt + 1
  lastAt = createdAt
  // The first two characters are `0.` and are left out. A short fraction is filled with zeros to
  // six characters.
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0')
  return { id: `lib_${createdAt.toString(36)}_${random}`, ...facts, createdAt }
}

/**
 * An empty title counts as none and gives way to the file name.
 */
export const titleOf = (title: string | undefined, path: string): string =>
  (title || basename(path)).slice(0, MAX_TITLE)

function readRegistry({ items, forgotten }: Record<string, unknown>): Registry {
  const byPath = new Map<string, LibraryItem>()
  for (const raw of Array.isArray(items) ? items : []) {
    // Of several entries with the same path the first one stays.
    const item = readItem(raw)
    if (item && !byPath.has(item.path)) byPath.set(item.path, item)
  }
  // Made absolute because the listing compares them with the absolute paths of the scan.
  const hidden = (Array.isArray(forgotten) ? forgotten : []).filter(isText)
  return { version: 2, items: [...byPath.values()], forgotten: hidden.map((path) => resolve(path)) }
}

/**
 * An entry needs an id and a path. Other fields are mended or left out: an unknown kind becomes
 * `file`, a missing time becomes now, and a negative size is dropped.
 */
function readItem(raw: unknown): LibraryItem | null {
  if (!isRecord(raw) || !isText(raw.id) || !isText(raw.path)) return null
  const { kind, title, createdAt, size, sessionId, origin } = raw
  const path = raw.path.trim()
  return {
    id: raw.id.trim(),
    kind: isLibraryKind(kind) ? kind : 'file',
    title: titleOf(isText(title) ? title : '', path),
    path,
    createdAt: isNumber(createdAt) ? createdAt : Date.now(),
    ...(isNumber(size) && size >= 0 && { size }),
    ...(isText(sessionId) && { sessionId }),
    ...(isText(origin) && { origin }),
  }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
