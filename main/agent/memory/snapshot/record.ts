import { isRecord } from '../../../../shared/base/isRecord.ts'
import { retireMostReinforced, sameText } from '../facts.ts'
import { listIn, textIn, textsIn, timeIn, wholeIn } from '../fields.ts'
import { learnable } from '../learnable.ts'

export const MEMORY_FACT_KEYS = ['decisions', 'filesTouched', 'preferences', 'pendingSteps'] as const
export type MemoryFactKey = (typeof MEMORY_FACT_KEYS)[number]

/** What the work in one folder has brought, over all its conversations. */
export interface MemorySnapshot extends Record<MemoryFactKey, MemoryFact[]> {
  version: number
  workspace: string
  /** Of the last refresh. */
  updatedAt: number
  /** The first one that was ever given here. */
  originalTask: string
  /** Newest first. */
  recentTasks: string[]
  /** Where facts have come from. */
  sources: string[]
}

export interface MemoryFact {
  text: string
  count: number
  firstSeen: number
  lastSeen: number
  /** Where it came from first. */
  source?: string
}

export const MAX_STORED_FACTS = 1024
/** For each list: all four together stay well below what is read of a note. */
const MAX_LIST_BYTES = 440_000
const BYTES_BESIDE_TEXT = 170
const MAX_TASKS = 8
const MAX_SOURCES = 12
export const FACT_TEXT_CAP = 220
export const TASK_TEXT_CAP = 1200

export const emptySnapshot = (workspace: string): MemorySnapshot => ({
  version: 0,
  workspace,
  updatedAt: 0,
  originalTask: '',
  recentTasks: [],
  decisions: [],
  filesTouched: [],
  preferences: [],
  pendingSteps: [],
  sources: [],
})

/** What a file holds of a snapshot. Its folder is the one it lies in, whatever it says. */
export function snapshotIn(raw: unknown, workspace: string): MemorySnapshot | null {
  if (!isRecord(raw)) return null
  const now = Date.now()
  const facts = (key: MemoryFactKey) => capFacts(listIn(raw[key]).flatMap((item) => factIn(item, now)))
  return {
    version: wholeIn(raw.version, 0),
    workspace,
    updatedAt: timeIn(raw.updatedAt, 0),
    originalTask: textIn(raw.originalTask, TASK_TEXT_CAP),
    recentTasks: textsIn(raw.recentTasks, TASK_TEXT_CAP).slice(0, MAX_TASKS),
    decisions: facts('decisions'),
    filesTouched: facts('filesTouched'),
    preferences: facts('preferences'),
    pendingSteps: facts('pendingSteps'),
    sources: textsIn(raw.sources, FACT_TEXT_CAP).slice(0, MAX_SOURCES),
  }
}

function factIn(raw: unknown, now: number): MemoryFact[] {
  if (!isRecord(raw)) return []
  const text = textIn(raw.text, FACT_TEXT_CAP)
  const source = textIn(raw.source, 60)
  const fact = {
    text,
    count: wholeIn(raw.count, 1, 10_000),
    firstSeen: timeIn(raw.firstSeen, now),
    lastSeen: timeIn(raw.lastSeen, now),
    ...(source && { source }),
  }
  return text ? [fact] : []
}

function capFacts(facts: readonly MemoryFact[]): MemoryFact[] {
  let { kept } = retireMostReinforced(facts, MAX_STORED_FACTS)
  const bytes = () => kept.reduce((sum, { text }) => sum + Buffer.byteLength(text) + BYTES_BESIDE_TEXT, 0)
  while (bytes() > MAX_LIST_BYTES) kept = retireMostReinforced(kept, Math.floor(kept.length * 0.9)).kept
  return kept
}

export interface Intake {
  source: string
  texts: readonly string[]
  /** New evidence counts. What is read from the disk at each refresh was only seen again. */
  isNew?: boolean
}

/** The facts with others among them. Nothing leaves but what makes room in a full list. */
export function mergeFacts(
  existing: readonly MemoryFact[],
  intakes: readonly Intake[],
  now: number,
): MemoryFact[] {
  if (intakes.every(({ texts }) => texts.length === 0)) return [...existing]
  const facts = new Map(existing.map((fact) => [sameText(fact.text), fact]))
  for (const { source, texts, isNew } of intakes) {
    for (const addition of texts) {
      const raw = textIn(addition, FACT_TEXT_CAP)
      // What is known has passed already.
      const text = facts.has(sameText(raw)) ? raw : textIn(learnable(addition), FACT_TEXT_CAP)
      if (text.length < 3) continue
      const known = facts.get(sameText(text))
      const fact = known
        ? { ...known, lastSeen: now, count: known.count + (isNew ? 1 : 0) }
        : { text, count: 1, firstSeen: now, lastSeen: now, source }
      facts.set(sameText(text), fact)
    }
  }
  return capFacts([...facts.values()])
}

/** The snapshot with tasks in it, the last of them in front. */
export function withTasks(snapshot: MemorySnapshot, tasks: readonly string[]): MemorySnapshot {
  let { originalTask, recentTasks } = snapshot
  for (const task of tasks) {
    const text = textIn(learnable(task), TASK_TEXT_CAP)
    if (!text) continue
    originalTask ||= text
    const isKnown = recentTasks.some((recent) => sameText(recent) === sameText(text))
    if (text.length >= 4 && !isKnown) recentTasks = [text, ...recentTasks].slice(0, MAX_TASKS)
  }
  return { ...snapshot, originalTask, recentTasks }
}

export const withSources = (snapshot: MemorySnapshot, labels: readonly string[]): MemorySnapshot => ({
  ...snapshot,
  sources: [...new Set([...snapshot.sources, ...labels])].slice(0, MAX_SOURCES),
})
