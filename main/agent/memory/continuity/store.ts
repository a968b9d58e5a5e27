import { join } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { platform } from '../../../platform/index.ts'
import { type JsonStore, jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'
import { mayNoteBeUsed } from '../consent.ts'
import { sameText, searchTerms } from '../facts.ts'
import { folderStore, workspaceOf } from '../folderStore.ts'
import { learnable } from '../learnable.ts'
import {
  type ContinuityFact,
  type ContinuityScope,
  type ContinuityStore,
  continuityIn,
  emptyContinuity,
  factOf,
  MIN_TEXT,
  TEXT_CAP,
  withFact,
} from './record.ts'

/* What the agent was told to remember: of one folder, or of the user wherever they work. */

/** Which store: the folder matters for the scope "project" alone. */
export interface ContinuityTarget {
  scope: ContinuityScope
  workspace?: string | undefined
}

const FILE = 'continuity.json'

/** Null where none may be kept. What came with a folder waits for the user's consent. */
async function storeOf({ scope, workspace }: ContinuityTarget): Promise<JsonStore<ContinuityStore> | null> {
  if (scope === 'user') {
    const empty = () => emptyContinuity('user', '')
    return jsonStore(
      () => join(platform().paths.userData(), FILE),
      (raw) => continuityIn(raw, empty()),
      empty,
    )
  }
  const folder = workspaceOf(workspace)
  if (!folder || !(await mayNoteBeUsed(folder, FILE))) return null
  const empty = () => emptyContinuity('project', folder)
  return folderStore(folder, FILE, (raw) => continuityIn(raw, empty()), empty)
}

export async function readContinuity(target: ContinuityTarget): Promise<ContinuityStore> {
  return (await storeOf(target))?.read() ?? emptyContinuity(target.scope, workspaceOf(target.workspace))
}

export type ContinuityWrite =
  | { ok: true; action: 'added' | 'reinforced'; fact: ContinuityFact; evicted: string[] }
  | { ok: false; action: 'rejected' | 'error'; error: string }

interface ContinuityInput extends ContinuityTarget {
  text: string
  kind?: string
  /** Who writes it, such as "remember". */
  provenance?: string
  source?: string
}

/** Writes a fact down, or counts it once more when it is known. A text is never cut. */
export async function writeContinuityFact(
  input: ContinuityInput,
  now = Date.now(),
): Promise<ContinuityWrite> {
  const { length } = sameText(input.text)
  if (length < MIN_TEXT) return rejected('text too short')
  if (length > TEXT_CAP) return rejected(`text exceeds TEXT_CAP (${TEXT_CAP})`)
  const text = learnable(input.text)
  if (!text) return rejected('this text may not be learned')
  const store = await storeOf(input)
  if (!store) return failed('invalid target: no safe workspace/userDataDir')
  const told = factOf({ ...input, text }, now)
  let evicted: string[] = []
  try {
    const { facts } = store.change((before) => {
      const changed = withFact(before, told)
      evicted = changed.evicted
      return changed.store
    })
    const fact = facts.find(({ id }) => id === told.id) ?? told
    return { ok: true, action: fact.count > 1 ? 'reinforced' : 'added', fact, evicted }
  } catch (failure) {
    logLine('warn', 'memory', `A fact could not be written down: ${messageOf(failure)}`)
    return failed('disk write failed')
  }
}

const rejected = (error: string): ContinuityWrite => ({ ok: false, action: 'rejected', error })
const failed = (error: string): ContinuityWrite => ({ ok: false, action: 'error', error })

/** Takes out all facts that hold this text. Not ok when they had to stay. */
export async function forgetContinuity(
  target: ContinuityTarget,
  text: string,
): Promise<{ ok: boolean; removed: number }> {
  const needle = sameText(text)
  return dropFacts(target, (fact) => needle !== '' && sameText(fact.text).includes(needle))
}

/** Takes out the facts about the user that say just this, each compared as `sameText`. */
export async function forgetCopies(texts: ReadonlySet<string>): Promise<boolean> {
  if (texts.size === 0) return true
  return (await dropFacts({ scope: 'user' }, (fact) => texts.has(sameText(fact.text)))).ok
}

export const clearContinuity = async (target: ContinuityTarget): Promise<boolean> =>
  (await dropFacts(target, () => true)).ok

async function dropFacts(
  target: ContinuityTarget,
  isGone: (fact: ContinuityFact) => boolean,
): Promise<{ ok: boolean; removed: number }> {
  const store = await storeOf(target)
  // Facts that came with a folder are not used, so there is nothing of ours in them.
  if (!store) return { ok: true, removed: 0 }
  const before = store.read()
  const facts = before.facts.filter((fact) => !isGone(fact))
  const removed = before.facts.length - facts.length
  if (removed === 0) return { ok: true, removed }
  try {
    store.change(() => ({ ...before, version: before.version + 1, updatedAt: Date.now(), facts }))
    return { ok: true, removed }
  } catch (failure) {
    logLine('warn', 'memory', `Facts could not be forgotten: ${messageOf(failure)}`)
    return { ok: false, removed: 0 }
  }
}

/** The facts that answer a question best, of the folder and of the user. */
export async function recallContinuity(
  workspace: string | undefined,
  query: string,
  { limit = 6, scope }: { limit?: number; scope?: ContinuityScope } = {},
): Promise<ContinuityFact[]> {
  const scopes = scope ? [scope] : (['project', 'user'] as const)
  const stores = await Promise.all(scopes.map((each) => readContinuity({ scope: each, workspace })))
  const terms = searchTerms(query)
  return stores
    .flatMap(({ facts }) => facts)
    .map((fact) => ({ fact, score: scoreOf(fact, sameText(query), terms) }))
    .filter(({ score }) => score > 0)
    .sort(
      (a, b) => b.score - a.score || b.fact.lastSeen - a.fact.lastSeen || b.fact.firstSeen - a.fact.firstSeen,
    )
    .slice(0, Math.min(16, Math.max(1, Math.floor(limit))))
    .map(({ fact }) => fact)
}

/** How often a fact was told decides only between equals. */
function scoreOf({ text, count }: ContinuityFact, query: string, terms: readonly string[]): number {
  const score = matchOf(sameText(text), query, terms)
  return score > 0 ? score + Math.min(0.49, (count - 1) / 100) : 0
}

function matchOf(text: string, query: string, terms: readonly string[]): number {
  if (terms.length === 0) return 1
  if (text.includes(query)) return 100
  return terms.reduce((sum, term) => {
    const found = text.split(term).length - 1
    return found > 0 ? sum + 1 + Math.log(1 + found) : sum
  }, 0)
}
