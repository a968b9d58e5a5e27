/*
 * Turns untrusted JSON into a store of facts and works out the next store when a fact is told. A
 * fact is known by a hash of its text without case and spacing, so `continuityIn` can merge
 * doubles on reading and `withFact` can count a repeat instead of adding it. Both end in
 * `makeRoom`, which holds the list to its limit. Nothing here touches the disk or changes the
 * store it is given.
 */
import { createHash } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { retireMostReinforced, sameText } from '../facts.ts'
import { listIn, textIn, timeIn, wholeIn } from '../fields.ts'

const KINDS = ['fact', 'decision', 'preference', 'correction', 'workflow'] as const
export type ContinuityKind = (typeof KINDS)[number]
export type ContinuityScope = 'project' | 'user'

export interface ContinuityFact {
  /** Follows from the text. */
  id: string
  text: string
  kind: ContinuityKind
  scope: ContinuityScope
  count: number
  firstSeen: number
  lastSeen: number
  /** Who wrote it first. */
  provenance: string
  /** Who told it again last. */
  lastProvenance?: string
  source?: string
}

export interface ContinuityStore {
  version: number
  updatedAt: number
  scope: ContinuityScope
  /** Empty for the user's own facts. */
  workspace: string
  /** How many facts have made room for others. */
  evicted: number
  /** In the order in which they were first written. */
  facts: ContinuityFact[]
}

const MAX_CONTINUITY_FACTS = 512
export const TEXT_CAP = 2000
export const MIN_TEXT = 3
const MAX_COUNT = 100_000

export const emptyContinuity = (scope: ContinuityScope, workspace: string): ContinuityStore => ({
  version: 0,
  updatedAt: 0,
  scope,
  workspace,
  evicted: 0,
  facts: [],
})

/** What a file holds of a store. Facts that turn out to be the same become one. */
export function continuityIn(raw: unknown, empty: ContinuityStore): ContinuityStore | null {
  if (!isRecord(raw)) return null
  const facts = new Map<string, ContinuityFact>()
  for (const fact of listIn(raw.facts).flatMap((item) => factIn(item, empty.scope))) {
    // The first of several keeps its place and wording. Counts aren't added up: 2 and 5 give 5.
    const same = facts.get(fact.id) ?? fact
    const count = Math.max(same.count, fact.count)
    facts.set(fact.id, { ...same, count, lastSeen: Math.max(same.lastSeen, fact.lastSeen) })
  }
  // Scope and workspace come from `empty`, whatever the file claims. Facts that are cut here don't
  // raise `evicted`.
  return {
    ...empty,
    version: wholeIn(raw.version, 0),
    updatedAt: timeIn(raw.updatedAt, 0),
    evicted: wholeIn(raw.evicted, 0),
    facts: makeRoom([...facts.values()]).facts,
  }
}

/**
 * Gives a list of one or none, so that `flatMap` drops what is no fact.
 */
function factIn(raw: unknown, scope: ContinuityScope): ContinuityFact[] {
  if (!isRecord(raw)) return []
  const text = textIn(raw.text, TEXT_CAP)
  if (text.length < MIN_TEXT) return []
  const firstSeen = timeIn(raw.firstSeen, Date.now())
  // The id is worked out anew from the text; one in the file is ignored.
  const fact = factOf(
    { ...raw, text, scope: raw.scope === 'user' || raw.scope === 'project' ? raw.scope : scope },
    firstSeen,
  )
  return [
    {
      ...fact,
      count: wholeIn(raw.count, 1, MAX_COUNT),
      lastSeen: timeIn(raw.lastSeen, firstSeen),
      ...optional('lastProvenance', raw.lastProvenance, 80),
    },
  ]
}

interface Told {
  text: string
  scope: ContinuityScope
  kind?: unknown
  provenance?: unknown
  source?: unknown
}

/** A fact as it is told for the first time. */
export const factOf = ({ text, scope, kind, provenance, source }: Told, now: number): ContinuityFact => ({
  id: createHash('sha256').update(sameText(text)).digest('hex').slice(0, 24),
  text,
  kind: KINDS.find((known) => known === kind) ?? 'fact',
  scope,
  count: 1,
  firstSeen: now,
  lastSeen: now,
  provenance: textIn(provenance, 80) || 'unknown',
  ...optional('source', source, 160),
})

/**
 * A blank value gives no key at all, so spreading it can't put an empty text into the record.
 */
const optional = (key: 'lastProvenance' | 'source', value: unknown, limit: number) => {
  const text = textIn(value, limit)
  return text ? { [key]: text } : {}
}

/** The store with a fact in it, which counts once more when it was there. */
export function withFact(
  store: ContinuityStore,
  fact: ContinuityFact,
): { store: ContinuityStore; evicted: string[] } {
  const isKnown = store.facts.some(({ id }) => id === fact.id)
  const facts = isKnown
    ? store.facts.map((known) => (known.id === fact.id ? toldAgain(known, fact) : known))
    : [...store.facts, fact]
  // Room is made after adding: a new fact in a store of 512 makes 513, and one has to go.
  const room = makeRoom(facts)
  const changed = {
    ...store,
    version: store.version + 1,
    updatedAt: Math.max(store.updatedAt, fact.lastSeen),
    evicted: store.evicted + room.retired.length,
    facts: room.facts,
  }
  return { store: changed, evicted: room.retired }
}

/**
 * Text, kind, first time and first writer stay as they were. "unknown" is what `factOf` puts for a
 * missing writer, so it doesn't replace a last writer that has a name.
 */
const toldAgain = (
  known: ContinuityFact,
  { lastSeen, provenance, source }: ContinuityFact,
): ContinuityFact => ({
  ...known,
  count: Math.min(MAX_COUNT, known.count + 1),
  lastSeen: Math.max(known.lastSeen, lastSeen),
  ...(provenance !== 'unknown' && { lastProvenance: provenance }),
  ...(source && { source }),
})

/** Those that stay keep their places. */
function makeRoom(facts: readonly ContinuityFact[]): { facts: ContinuityFact[]; retired: string[] } {
  // `kept` would come ranked, so the input is filtered instead. The set compares objects, not ids,
  // which works because the retired ones are the very objects of `facts`. One more telling weighs
  // as much as 1e12 milliseconds of age, some 31 years; among equal counts the one seen longest
  // ago goes first.
  const retired = new Set(retireMostReinforced(facts, MAX_CONTINUITY_FACTS).retired)
  return { facts: facts.filter((fact) => !retired.has(fact)), retired: [...retired].map(({ text }) => text) }
}
