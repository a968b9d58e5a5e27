/*
 * Keeps a capped log of skill uses in one JSON store and works out rankings, summaries and a hint
 * from it. New entries go to the end and the oldest fall off the front, so the order of the array
 * is the order of recording, which the summaries use for ties and for their list of tasks. No
 * summary is stored: the readers filter the entries through entriesOf, and summaryOf counts them
 * anew.
 */
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'
import { guardedSlug } from './document.ts'

const OUTCOMES = ['ok', 'failed', 'unknown'] as const
type Outcome = (typeof OUTCOMES)[number]

export interface SkillUsageEntry {
  slug: string
  task: string
  outcome: Outcome
  at: number
  reason?: string
  sessionId?: string
}

export interface SkillUsageSummary {
  slug: string
  uses: number
  ok: number
  failed: number
  unknown: number
  lastTask: string
  lastOutcome: Outcome
  lastAt: number
  tasks: string[]
}

const SKILL_USAGE_CAP = 500
const MAX_TASKS = 12

/**
 * The path is a function, so the platform is asked when the store needs it and not on import. The
 * parser uses isEntry, a const declared below it, so it must not run before the module has loaded.
 * One malformed entry is dropped without losing the others.
 */
const store = jsonStore<{ version: 1; entries: SkillUsageEntry[] }>(
  () => join(platform().paths.userData(), 'skill-usage.json'),
  (raw) =>
    isRecord(raw) && Array.isArray(raw.entries)
      ? { version: 1, entries: raw.entries.filter(isEntry).slice(-SKILL_USAGE_CAP) }
      : null,
  () => ({ version: 1, entries: [] }),
)

/**
 * Number.isFinite converts nothing, so a time kept as text is dropped too. Sorting by time needs
 * real numbers.
 */
const isEntry = (raw: unknown): raw is SkillUsageEntry =>
  isRecord(raw) &&
  typeof raw.slug === 'string' &&
  typeof raw.task === 'string' &&
  Number.isFinite(raw.at) &&
  OUTCOMES.some((outcome) => outcome === raw.outcome)

/** Notes that a skill was loaded. Null for a slug that is none. */
export function recordSkillUsage(
  input: Pick<SkillUsageEntry, 'slug'> & Partial<SkillUsageEntry>,
): SkillUsageEntry | null {
  const slug = guardedSlug(input.slug)?.slice(0, 120)
  if (!slug) return null
  const reason = input.reason?.trim().slice(0, 300)
  const sessionId = input.sessionId?.trim().slice(0, 120)
  // An empty or absent reason spreads to nothing, so the key is left out instead of being stored
  // empty.
  const entry: SkillUsageEntry = {
    slug,
    task: (input.task ?? '').slice(0, 500),
    outcome: input.outcome ?? 'unknown',
    at: input.at ?? Date.now(),
    ...(reason && { reason }),
    ...(sessionId && { sessionId }),
  }
  // A throw here is only logged. A returned entry therefore means that the slug was accepted, not
  // that the store holds it.
  try {
    store.change(({ entries }) => ({ version: 1, entries: [...entries, entry].slice(-SKILL_USAGE_CAP) }))
  } catch (error) {
    logLine('warn', 'skills', `The use of ${slug} could not be noted: ${error}`)
  }
  return entry
}

/** Newest first. */
export function loadSkillUsage({ slug = '', limit = SKILL_USAGE_CAP } = {}): SkillUsageEntry[] {
  // The filter in entriesOf returns a new array, so sorting in place leaves the stored order
  // alone. A limit of 2.7 gives 2 entries, and -1 gives none.
  return entriesOf(slug)
    .sort((a, b) => b.at - a.at)
    .slice(0, Math.max(0, Math.floor(limit)))
}

/** The most used skill first. */
export function summarizeSkillUsage(slug = ''): SkillUsageSummary[] {
  const entries = entriesOf(slug)
  return [...new Set(entries.map((entry) => entry.slug))]
    .map((name) =>
      summaryOf(
        name,
        entries.filter((entry) => entry.slug === name),
      ),
    )
    .sort((a, b) => b.uses - a.uses || a.slug.localeCompare(b.slug))
}

/** One skill's record, and what it says about working on the skill. */
export function skillUsageForReinforcement(slug: string): SkillUsageSummary & { hint: string } {
  const name = slug.trim()
  // A blank name must skip entriesOf, which takes it as "no filter" and would count every skill's
  // entries as this one's.
  const summary = summaryOf(name, name ? entriesOf(name) : [])
  return { ...summary, hint: hintFor(summary) }
}

function hintFor({ slug, uses, ok, failed }: SkillUsageSummary): string {
  // Unknown outcomes count for neither side. With 2 ok and 3 failed the advice is to refine; 3 and
  // 3 pass on to the next check and reinforce; 1 ok alone is not enough.
  if (failed > ok) return `Skill "${slug}" has ${failed} failed use(s) — refine it before reinforcing.`
  if (ok >= 2)
    return `Skill "${slug}" succeeded in ${ok} recorded task(s) — reinforce this workflow in the playbook/DNA.`
  return `Not enough evidence yet for "${slug}" (${uses} use(s)) — keep observing.`
}

const entriesOf = (slug: string): SkillUsageEntry[] => {
  const name = slug.trim()
  return store.read().entries.filter((entry) => !name || entry.slug === name)
}

function summaryOf(slug: string, entries: readonly SkillUsageEntry[]): SkillUsageSummary {
  const count = (outcome: Outcome) => entries.filter((entry) => entry.outcome === outcome).length
  // Of two at the same time the later entry is the newer one.
  const last = entries.reduce<SkillUsageEntry | null>(
    (newest, entry) => (newest && newest.at > entry.at ? newest : entry),
    null,
  )
  // A Set keeps the first position of a repeated task: a, b, a gives a, b. The cut then keeps the
  // 12 tasks that turned up last for the first time.
  return {
    slug,
    uses: entries.length,
    ok: count('ok'),
    failed: count('failed'),
    unknown: count('unknown'),
    lastTask: last?.task ?? '',
    lastOutcome: last?.outcome ?? 'unknown',
    lastAt: last?.at ?? 0,
    tasks: [...new Set(entries.map(({ task }) => task).filter(Boolean))].slice(-MAX_TASKS),
  }
}
