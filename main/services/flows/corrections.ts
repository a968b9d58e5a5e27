/*
 * Counts what a user turns down, by its shape, and offers what recurs as a suggestion for a rule.
 * Recording strips secrets first, derives the shape from what is left, and raises the count of the
 * entry with that shape or adds one. Suggestions are read from the same store until they are
 * marked or forgotten. Changes go through a steady store, so later reads show them even when the
 * disk refused them.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { FlowCorrection } from '../../../shared/learned/flows.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../files/jsonStore.ts'
import { steadyStore } from '../files/steadyStore.ts'
import type { WithoutSecrets } from './hits.ts'

const CORRECTIONS_THRESHOLD = 3
const MAX_CORRECTIONS = 400
const RAW_CAP = 200
const NAME_CAP = 120
const CATEGORIES = ['denied-command', 'denied-write', 'user-edit']

interface Correction {
  id: string
  category: string
  /** What this and the next one have in common, such as "cmd:git push". */
  text: string
  /** The first of its kind. */
  raw: string
  count: number
  firstAt: number
  lastAt: number
  suggested?: true
}

/**
 * On reading, unusable entries are dropped singly and the last 400 are kept; anything but an array
 * gives null.
 */
const store = steadyStore(
  jsonStore<Correction[]>(
    () => join(platform().paths.userData(), 'flows-corrections.json'),
    (raw) =>
      Array.isArray(raw) ? raw.flatMap((one) => readCorrection(one) ?? []).slice(-MAX_CORRECTIONS) : null,
    () => [],
  ),
)

/** Remembers what the user has turned down. */
export function flowsRecordCorrection(
  category: string,
  said: string,
  withoutSecrets: WithoutSecrets,
  now = Date.now(),
): void {
  // A null means that the text may not be kept. As an empty string it gets no shape, so nothing is
  // stored.
  const raw = withoutSecrets(said) ?? ''
  const text = correctionShape(category, raw)
  if (!text) return
  const fresh = {
    id: randomUUID().slice(0, 8),
    category,
    text,
    raw: raw.slice(0, RAW_CAP),
    count: 1,
    firstAt: now,
    lastAt: now,
  }
  // A repeat keeps its place, id and first wording. A new entry goes to the end, and past 400 the
  // one at the front drops out.
  store.change((all) =>
    all.some((one) => one.text === text)
      ? all.map((one) => (one.text === text ? { ...one, count: one.count + 1, lastAt: now } : one))
      : [...all, fresh].slice(-MAX_CORRECTIONS),
  )
}

/** What was turned down often enough to make a rule of it, the oldest first. */
export const flowsCorrectionSuggestions = (): FlowCorrection[] =>
  store
    .read()
    .filter(({ count, suggested }) => count >= CORRECTIONS_THRESHOLD && !suggested)
    .map(({ id, category, raw, count }) => ({
      id,
      category,
      raw,
      count,
      suggestedName: `Avoid: ${raw.split(' ').slice(0, 4).join(' ')}`.slice(0, NAME_CAP),
    }))

/** The suggestion was seen to, and does not come again. */
export function flowsMarkSuggested(id: string): void {
  if (store.read().some((one) => one.id === id))
    store.change((all) => all.map((one) => (one.id === id ? { ...one, suggested: true } : one)))
}

/** Tells how many went. Fails when they had to stay on the disk. */
export function forgetCorrections(isForgotten: (text: string) => boolean): number {
  const isLeft = ({ text, raw }: Correction) => !isForgotten(text) && !isForgotten(raw)
  const removed = store.read().filter((one) => !isLeft(one)).length
  // The filter stays in effect for this run even when writing fails; the error tells the caller
  // that the file still holds the entries.
  if (removed > 0 && !store.change((all) => all.filter(isLeft)))
    throw new Error('flows-corrections.json could not be changed')
  return removed
}

/**
 * "git   push --force" as a denied command gives "cmd:git push", so calls that differ in later
 * arguments count together. The other categories compare the first 80 characters.
 */
function correctionShape(category: string, raw: string): string | null {
  const said = raw.replace(/\s+/g, ' ').trim()
  if (!said || !CATEGORIES.includes(category)) return null
  return category === 'denied-command'
    ? `cmd:${said.split(' ').slice(0, 2).join(' ').toLowerCase()}`
    : `${category}:${said.slice(0, 80).toLowerCase()}`
}

function readCorrection(stored: unknown): Correction | null {
  if (!isRecord(stored) || typeof stored.text !== 'string' || typeof stored.count !== 'number') return null
  return {
    id: String(stored.id ?? ''),
    category: String(stored.category ?? ''),
    text: stored.text,
    raw: String(stored.raw ?? ''),
    count: stored.count,
    firstAt: Number(stored.firstAt) || 0,
    lastAt: Number(stored.lastAt) || 0,
    ...(stored.suggested === true && { suggested: true }),
  }
}
