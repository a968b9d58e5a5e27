import { mkdirSync, realpathSync, rmSync, statSync } from 'node:fs'
import { join, parse, resolve } from 'node:path'
import { dropOldest } from '../../services/dropOldest.ts'
import { writeAtomic, writeAtomicSync } from '../../services/files/atomicWrite.ts'
import { isMissing } from '../../services/files/errorCode.ts'
import { type FolderFile, readFolderFile } from '../../services/files/folderFile.ts'
import { type JsonStore, jsonStore, setAside } from '../../services/files/jsonStore.ts'
import { keepOutOfCommits } from '../../services/files/keepOutOfCommits.ts'
import { filePlaceInside, placeInsideSync } from '../../services/files/placeInside.ts'
import { stampOf } from './trackedNote.ts'

const MAX_BYTES = 2 * 1024 * 1024

/** The folder that notes may be kept for, as a full path. Empty for what can't be one, or could lead elsewhere. */
export function workspaceOf(workspace: unknown): string {
  const given = typeof workspace === 'string' ? workspace.trim() : ''
  if (!given || given.includes('..') || /^[\\/]{2}/.test(given)) return ''
  const path = resolve(given)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no folder of ours has one
  const odd = /[<>:"|?*\u0000-\u001f]/.test(path.replace(/^[a-z]:/i, ''))
  return odd || path === parse(path).root ? '' : path
}

/**
 * A record that we keep in the `.varova` of a workspace. Reading never fails; whatever is no file of that folder is not
 * there. A change fails when the file can't be written, or would land elsewhere.
 */
export function folderStore<T>(
  workspace: string,
  name: string,
  parse: (raw: unknown) => T | null,
  empty: () => T,
): JsonStore<T> {
  return {
    read() {
      if (noteFile(workspace, name, 1) === null) return empty()
      const path = placeOf(workspace, name)
      return readUnlessKnown(path, () => storeAt(path).read())
    },
    change(step) {
      const path = placeToWrite(workspace, name)
      const record = storeAt(path).change(step)
      return noted(path, stampOf(path), record)
    },
  }
  function storeAt(path: string): JsonStore<T> {
    return jsonStore(() => path, parse, empty)
  }
}

/** What a path held last. It is always the same kind of record, and nobody changes one in place. */
const lastKnown = new Map<string, { stamp: string; record: unknown }>()

/** Full notes are a megabyte each, and every request asks for them. */
function readUnlessKnown<T>(path: string, read: () => T): T {
  const stamp = stampOf(path)
  const known = lastKnown.get(path)
  return known?.stamp === stamp ? (known.record as T) : noted(path, stamp, read())
}

function noted<T>(path: string, stamp: string, record: T): T {
  lastKnown.set(path, { stamp, record })
  dropOldest(lastKnown, 12)
  return record
}

/** A learned text in the `.varova` of a workspace. Null when there is none. */
export const readNote = (workspace: string, name: string): string | null =>
  noteFile(workspace, name)?.bytes.toString('utf8') ?? null

function noteFile(workspace: string, name: string, bytes = MAX_BYTES): FolderFile | null {
  const folder = workspaceOf(workspace)
  const file = folder ? readFolderFile(folder, join('.varova', name), bytes) : null
  return file && file.size <= MAX_BYTES ? file : null
}

export function writeNote(workspace: string, name: string, text: string): void {
  writeAtomicSync(placeToWrite(workspace, name), text)
}

/** For megabytes: the window moves on while they reach the disk. */
export const writeLongNote = async (workspace: string, name: string, text: string): Promise<void> =>
  writeAtomic(placeToWrite(workspace, name), text)

/** Fails when the file stays. One that is missing is gone already. */
export function removeNote(workspace: string, name: string): void {
  try {
    // A link goes, not what it leads to.
    rmSync(join(placeInsideSync(workspaceOf(workspace), '.varova'), name), { force: true })
  } catch (error) {
    if (!isMissing(error)) throw error
  }
}

function placeToWrite(workspace: string, name: string): string {
  const folder = workspaceOf(workspace)
  if (!folder) throw new Error('This folder keeps no notes.')
  const home = join(realpathSync(folder), '.varova')
  mkdirSync(home, { recursive: true })
  // Whoever wants to share a playbook takes its line out, and it stays out.
  keepOutOfCommits(folder, LEARNED)
  const path = placeOf(folder, name)
  // Larger than what we read: the next write would destroy what nobody has seen.
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > MAX_BYTES) setAside(path)
  return path
}

const placeOf = (workspace: string, name: string): string =>
  filePlaceInside(workspaceOf(workspace), join('.varova', name))

/** What is learned of the user is nobody else's. Rules, skills, flows and commands are the project's. */
const LEARNED = [
  '/.gitignore',
  '/dna.json',
  '/continuity.json',
  '/memory-*.json',
  '/playbook*.json',
  '/PLAYBOOK.md',
  '/skills-trusted',
  '/*.bad',
]
