import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { jsonText } from '../../services/files/jsonStore.ts'
import { readLearnedFile, writeLearnedFile } from '../../services/files/learnedFile.ts'
import { forgetCorrections } from '../../services/flows/corrections.ts'
import { forgetHits } from '../../services/flows/hits.ts'
import { updateMemory } from '../../services/workspaceMemory.ts'
import { clearContinuity, forgetContinuity, forgetCopies } from './continuity/store.ts'
import { sameText } from './facts.ts'
import { workspaceOf } from './folderStore.ts'
import { forgetInPlaybook } from './playbook/learn.ts'
import { forgetInSnapshot } from './snapshot/store.ts'
import { tell } from './told.ts'
import { editDNA } from './userModel/edit.ts'
import { clearDNA, forgetMemory, loadDNA } from './userModel/store.ts'

/* To forget is to forget everywhere: no copy of a fact outlives it. */

/** With fewer letters a text would stand in half of what is known. */
const MIN_LETTERS = 3

export const canForget = (text: string): boolean => sameText(text).length >= MIN_LETTERS

/**
 * Takes out all that speaks of something, and tells how many entries that were. The copies that the program makes of an
 * entry don't count. Fails when something had to stay; the rest is gone by then.
 */
export async function forget(workspace: string, text: string): Promise<number> {
  if (!canForget(text)) throw new Error(`"${text}" is too short: it takes ${MIN_LETTERS} letters at least`)
  const needle = sameText(text)
  const speaksOfIt = (said: string) => sameText(said).includes(needle)
  const folder = workspaceOf(workspace)
  tell()

  const entries = await allOf([
    forgetMemory(folder, text),
    folder ? forgetInMemoryFile(folder, speaksOfIt) : 0,
    folder ? forgetInPlaybook(folder, text) : 0,
  ])
  const copies = await allOf([
    forgetContinuity({ scope: 'user' }, text).then(removedOrStuck),
    folder ? forgetContinuity({ scope: 'project', workspace: folder }, text).then(removedOrStuck) : 0,
    folder ? forgetInSnapshot(folder, speaksOfIt) : 0,
    folder ? forgetSources(folder, speaksOfIt) : 0,
    forgetHits(speaksOfIt),
    forgetCorrections(speaksOfIt),
  ])
  for (const { failures } of [entries, copies]) if (failures.length > 0) throw failures[0]
  const total = entries.counts.reduce((sum, count) => sum + count, 0)
  // Only copies are left where somebody has edited the files by hand.
  return total || Math.max(...copies.counts)
}

/** Each is tried, whatever becomes of the others. */
async function allOf(steps: readonly (number | Promise<number>)[]) {
  const results = await Promise.allSettled(steps)
  return {
    counts: results.map((result) => (result.status === 'fulfilled' ? result.value : 0)),
    failures: results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : [])),
  }
}

function removedOrStuck({ ok, removed }: { ok: boolean; removed: number }): number {
  if (!ok) throw new Error('continuity.json could not be changed')
  return removed
}

/** Every line that speaks of it, whoever wrote it. */
async function forgetInMemoryFile(folder: string, speaksOfIt: (line: string) => boolean): Promise<number> {
  let removed = 0
  await updateMemory(folder, (memory) => {
    const lines = memory.split('\n')
    const kept = lines.filter((line) => !speaksOfIt(line))
    removed = lines.length - kept.length
    return removed > 0 ? `${kept.join('\n').trimEnd()}\n` : memory
  })
  return removed
}

/** `memory_verify` keeps the facts that name their sources, with the time when it first saw them. */
async function forgetSources(folder: string, speaksOfIt: (line: string) => boolean): Promise<number> {
  const seen = parseRecord(readLearnedFile(folder, 'memory-index.json'))
  if (!isRecord(seen)) return 0
  const kept = Object.entries(seen).filter(([fact]) => !speaksOfIt(fact))
  const removed = Object.keys(seen).length - kept.length
  if (removed > 0) await writeLearnedFile(folder, 'memory-index.json', jsonText(Object.fromEntries(kept)))
  return removed
}

/** An edit of the user model by hand. What it takes out is no fact about the user any more. */
export async function editUserModel(input: unknown): Promise<{ ok: boolean }> {
  const before = await modelEntries()
  const edited = editDNA(input)
  if (!edited.ok) return edited
  for (const entry of (await modelEntries()).keys()) before.delete(entry)
  return { ok: await forgetCopies(new Set(before.values())) }
}

/** What each entry says. A note is among the patterns and the feedback, and can be taken out of either. */
async function modelEntries(): Promise<Map<string, string>> {
  const { patterns, feedback } = await loadDNA()
  return new Map([
    ...patterns.map(({ id, text }) => [`${id} ${text}`, sameText(text)] as const),
    ...feedback.map(({ ts, note }) => [`${ts} ${note}`, sameText(note)] as const),
  ])
}

/** "workspace" clears what a folder has laid over the user model, anything else all that is known of the user. */
export async function clearUserModel(scope: string, workspace?: string): Promise<{ cleared: boolean }> {
  const { cleared } = clearDNA(scope, workspace)
  return { cleared: (scope === 'workspace' || (await clearContinuity({ scope: 'user' }))) && cleared }
}
