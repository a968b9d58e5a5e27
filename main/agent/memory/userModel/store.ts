import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { PUSHES } from '../../../../shared/bridge/index.ts'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { platform } from '../../../platform/index.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'
import { mayNoteBeUsed } from '../consent.ts'
import { sameText } from '../facts.ts'
import { folderStore, removeNote, workspaceOf } from '../folderStore.ts'
import { learnable } from '../learnable.ts'
import { tell } from '../told.ts'
import { clearGrowth, logStats } from './growth.ts'
import { emptyDNA, mergeDNA, PROFILE_LISTS, sanitizeDNA } from './record.ts'

const FILE = 'dna.json'
const pathOfOwn = () => join(platform().paths.userData(), FILE)
const parse = (raw: unknown) => (isRecord(raw) ? sanitizeDNA(raw) : null)

/** What the program has learned of its user, in every folder. */
const own = jsonStore(pathOfOwn, parse, emptyDNA)

/** A layer that a folder brings along. We read it with the user's consent, and never make one. */
const layerOf = (workspace: string) => folderStore(workspace, FILE, parse, emptyDNA)

/** The user model as a run in this folder sees it. Never fails. */
export async function loadDNA(workspace?: string): Promise<UserDNA> {
  const mine = own.read()
  if (!workspace || !(await mayNoteBeUsed(workspace, FILE))) return mine
  return mergeDNA(mine, onlyLearnable(layerOf(workspace).read()))
}

/**
 * Changes the user's own model, and never what a folder has laid over it. A step that returns null changes nothing.
 * Fails when the file can't be read or written.
 */
export function changeDNA(step: (dna: UserDNA) => UserDNA | null): boolean {
  const changed = step(own.read())
  if (!changed) return false
  own.change(() => changed)
  logStats(changed.patterns.length, changed.stats.factsRecorded)
  return true
}

/** Puts a model that the user has brought along in place of the present one. */
export function saveDNA(dna: unknown): void {
  const saved = onlyLearnable(sanitizeDNA(dna))
  changeDNA(() => ({ ...saved, stats: { ...saved.stats, updatedAt: Date.now() } }))
  tell()
  emitDNAEvent('updated', { reason: 'save' })
}

/** Takes out all that speaks of something, and tells how many entries that were. Fails when one had to stay. */
export async function forgetMemory(workspace: string | undefined, query: string): Promise<number> {
  const needle = sameText(query)
  if (!needle) return 0
  const layers = [own]
  if (workspace && (await mayNoteBeUsed(workspace, FILE))) layers.unshift(layerOf(workspace))
  let total = 0
  const failures: unknown[] = []
  for (const layer of layers) {
    try {
      const { dna, removed } = without(layer.read(), needle)
      if (removed > 0) layer.change(() => dna)
      total += removed
    } catch (error) {
      failures.push(error)
    }
  }
  if (total > 0) emitDNAEvent('updated', { reason: 'forget' })
  if (failures.length > 0) throw failures[0]
  return total
}

/** A note stands among the patterns and the feedback: it is one entry. */
function without(dna: UserDNA, needle: string): { dna: UserDNA; removed: number } {
  const gone = new Set<string>()
  const left = keepTexts(dna, (text) => {
    if (!sameText(text).includes(needle)) return text
    gone.add(sameText(text))
    return null
  })
  return { dna: left, removed: gone.size }
}

/** What somebody else may have written, without the lines that may not be learned. */
const onlyLearnable = (dna: UserDNA): UserDNA => keepTexts(dna, learnable)

/** Passes each text of a model through a rule that may change it or take it out. */
function keepTexts(dna: UserDNA, keep: (text: string) => string | null): UserDNA {
  const kept = (text: string): string => keep(text) ?? ''
  const { name, role, ...lists } = dna.profile
  const profile: UserDNA['profile'] = { ...lists }
  for (const key of PROFILE_LISTS) profile[key] = lists[key].map(kept).filter(Boolean)
  const keptName = name && kept(name)
  const keptRole = role && kept(role)
  if (keptName) profile.name = keptName
  if (keptRole) profile.role = keptRole
  const patterns = dna.patterns.map((each) => ({ ...each, text: kept(each.text) })).filter(({ text }) => text)
  const feedback = dna.feedback.map((each) => ({ ...each, note: kept(each.note) })).filter(({ note }) => note)
  return { ...dna, profile, patterns, feedback }
}

/** "workspace" takes away what a folder has laid over the model, anything else the model itself. */
export function clearDNA(scope: string, workspace?: string): { cleared: boolean } {
  tell()
  try {
    if (scope !== 'workspace') {
      rmSync(pathOfOwn(), { force: true })
      clearGrowth()
      return { cleared: true }
    }
    if (!workspaceOf(workspace)) return { cleared: false }
    removeNote(workspaceOf(workspace), FILE)
    return { cleared: true }
  } catch (error) {
    logLine('warn', 'memory', `The user model could not be cleared: ${error}`)
    return { cleared: false }
  }
}

export function emitDNAEvent(type: string, payload?: Record<string, unknown>): void {
  platform().send(PUSHES.onDnaEvent, payload ? { type, payload } : { type })
}
