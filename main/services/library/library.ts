import { access } from 'node:fs/promises'
import { resolve } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import type { LibraryChange, LibraryItem } from '../../../shared/learned/library.ts'
import { platform } from '../../platform/index.ts'
import { isLibraryKind } from './kinds.ts'
import { changeRegistry, newItem, registry, titleOf } from './registry.ts'
import { scanArtifactWells } from './scan.ts'

const SHOWN = 300
const MAX_SHOWN = 4000

type Noted = Omit<LibraryItem, 'id' | 'title' | 'createdAt'> & { title?: string }
type NoteResult = { ok: true; id: string; persisted?: false; error?: string } | { ok: false; error: string }

/** Whoever has written a file for the user tells it here. Never throws: the file is there, with or without this. */
export function noteLibraryItem({ kind, path, title, size, sessionId, origin }: Noted): NoteResult {
  if (!path?.trim()) return { ok: false, error: 'Library item needs a file path.' }
  if (!isLibraryKind(kind)) return { ok: false, error: `Unknown library kind: ${kind}.` }
  const place = resolve(path)
  const item = newItem({
    kind,
    title: titleOf(title, place),
    path: place,
    ...(Number.isFinite(size) && { size }),
    ...(sessionId && { sessionId }),
    ...(origin && { origin }),
  })
  const written = changeRegistry((items) => [...items.filter((old) => old.path !== place), item], {
    shown: [place],
  })
  return { ok: true, id: item.id, ...(!written.persisted && written) }
}

/** What was noted and what is found, one entry a file, the newest first. */
export async function listLibraryItems(limit = SHOWN): Promise<LibraryItem[]> {
  const scanned = await scanArtifactWells()
  const { items, forgotten } = registry()
  const hidden = new Set(forgotten)
  const byPath = new Map(scanned.filter(({ path }) => !hidden.has(path)).map((item) => [item.path, item]))
  const there = await mapLimited(items, 16, ({ path }) => isThere(path))
  for (const [at, item] of items.entries()) {
    const path = resolve(item.path)
    if (there[at]) byPath.set(path, { ...byPath.get(path), ...item, path })
  }
  return [...byPath.values()].sort((a, b) => b.createdAt - a.createdAt).slice(0, limit)
}

/** Takes an entry out of the list. Its file stays. */
export async function forgetLibraryItem(id: string): Promise<LibraryChange> {
  const scanned = await scanArtifactWells()
  const item = [...registry().items, ...scanned].find((one) => one.id === id)
  if (!item) return { ok: false, persisted: true, error: 'No library entry matched that id.' }
  const path = resolve(item.path)
  const others = (items: LibraryItem[]) => items.filter((one) => resolve(one.path) !== path)
  return { ok: true, ...changeRegistry(others, { hidden: [path] }) }
}

/** Empties the list. What is made from now on shows again. */
export async function clearLibrary(): Promise<LibraryChange> {
  const scanned = await scanArtifactWells()
  const hidden = new Set([...registry().items, ...scanned].map(({ path }) => resolve(path)))
  return { ok: true, ...changeRegistry(() => [], { hidden: [...hidden] }) }
}

/** Shows an entry in the system's file manager. False when there is none of this id. */
export async function openLibraryItem(id: string): Promise<boolean> {
  const item = (await listLibraryItems(MAX_SHOWN)).find((one) => one.id === id)
  if (!item) return false
  const shown = await platform().reveal(item.path)
  if (!shown.ok) throw new Error(shown.error)
  return true
}

const isThere = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )
