/*
 * Keeps a ledger of how far each skill has proved itself, in one JSON file of the user's data
 * folder. Changes go through `changeEntry`: it reads the ledger, lets a step function make the new
 * entry from the old, and writes only when the step returned another object. Readers get a parsed
 * map, so that strange values in the file turn into defaults before they are used. Quarantine is
 * the end state; the other two change with the runs.
 */
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'

const STATUSES = ['candidate', 'verified', 'quarantined'] as const

export interface SkillPromotionEntry {
  slug: string
  status: (typeof STATUSES)[number]
  okRuns: number
  failedRuns: number
  /** Why it is in quarantine. */
  poisonFindings: string[]
  updatedAt: number
}

export type SkillStatus = 'builtin' | SkillPromotionEntry['status']

/** By slug. A map, for a skill may be called "constructor". */
export type SkillPromotionLedger = ReadonlyMap<string, SkillPromotionEntry>

const MIN_OK_RUNS = 1
const FAIL_DECAY = 2
const MAX_FINDINGS = 6

const store = jsonStore<Record<string, unknown>>(
  () => join(platform().paths.userData(), 'skill-promotions.json'),
  (raw) => (isRecord(raw) ? raw : null),
  () => ({}),
)

/** Whoever asks about many skills reads it once. */
export const readSkillGate = (): SkillPromotionLedger => ledgerOf(store.read())

/**
 * A builtin skill ignores the ledger, even where an own skill of the same slug has an entry.
 */
export const skillGateEntry = (
  slug: string,
  isBuiltin: boolean,
  ledger = readSkillGate(),
): SkillPromotionEntry | undefined => (isBuiltin ? undefined : ledger.get(slug))

export const skillGateStatus = (slug: string, isBuiltin: boolean, ledger = readSkillGate()): SkillStatus =>
  isBuiltin ? 'builtin' : (ledger.get(slug)?.status ?? 'candidate')

/** For good: nothing lifts it, not even a new copy of the skill. */
export function skillGateQuarantine(slug: string, findings: readonly string[]): void {
  changeEntry(slug, (entry) => ({
    ...entry,
    status: 'quarantined',
    poisonFindings: findings.slice(0, MAX_FINDINGS),
  }))
}

/** Notes how a run ended that used a skill, and says what the skill is worth now. */
export const skillGateRecordUse = (slug: string, runOk: boolean): SkillStatus =>
  changeEntry(slug, (entry) => observed(entry, runOk))

/** Failures add up across good runs between them; the second one begins anew. */
function observed(entry: SkillPromotionEntry, runOk: boolean): SkillPromotionEntry {
  // The same object tells `changeEntry` that there is nothing to write, so runs in quarantine
  // aren't counted.
  if (entry.status === 'quarantined') return entry
  const okRuns = entry.okRuns + (runOk ? 1 : 0)
  const failedRuns = entry.failedRuns + (runOk ? 0 : 1)
  // Good, bad, good, bad gives 1/0, 1/1 and 2/1, all verified; the fourth makes 2/2, which falls
  // back to candidate with 0/0. One more good run verifies it again.
  if (failedRuns >= FAIL_DECAY) return { ...entry, status: 'candidate', okRuns: 0, failedRuns: 0 }
  return { ...entry, status: okRuns >= MIN_OK_RUNS ? 'verified' : entry.status, okRuns, failedRuns }
}

function changeEntry(
  slug: string,
  step: (entry: SkillPromotionEntry) => SkillPromotionEntry,
): SkillPromotionEntry['status'] {
  const ledger = new Map(readSkillGate())
  // A slug without an entry starts as a candidate with zero counts.
  const old = ledger.get(slug) ?? entryOf(slug, {})
  const entry = step(old)
  if (entry === old) return old.status
  try {
    store.change((record) => {
      // Only this slug gets a new entry, but the whole record passes through `ledgerOf`, so values
      // that aren't objects leave the file with this write.
      const entries = new Map(ledgerOf(record)).set(slug, { ...entry, updatedAt: Date.now() })
      return Object.fromEntries(entries)
    })
  } catch (error) {
    // A failed write is logged and not thrown: the caller still gets the status worked out above.
    logLine('warn', 'skills', `What was seen of the skill ${slug} could not be kept: ${error}`)
  }
  return entry.status
}

const ledgerOf = (record: Record<string, unknown>): Map<string, SkillPromotionEntry> =>
  new Map(
    Object.entries(record).flatMap(([slug, raw]) => (isRecord(raw) ? [[slug, entryOf(slug, raw)]] : [])),
  )

function entryOf(slug: string, raw: Record<string, unknown>): SkillPromotionEntry {
  // 2.9 counts as 2, and -1, a missing value or the text "3" as 0.
  const count = (value: unknown) => (Number.isFinite(value) ? Math.max(0, Math.trunc(Number(value))) : 0)
  const findings = Array.isArray(raw.poisonFindings) ? raw.poisonFindings : []
  return {
    slug,
    status: STATUSES.find((status) => status === raw.status) ?? 'candidate',
    okRuns: count(raw.okRuns),
    failedRuns: count(raw.failedRuns),
    poisonFindings: findings.filter((finding) => typeof finding === 'string').slice(0, MAX_FINDINGS),
    updatedAt: count(raw.updatedAt),
  }
}

/** What a list says of a skill behind its description. */
export function skillBadge(status: SkillStatus, entry?: SkillPromotionEntry): string {
  switch (status) {
    case 'builtin':
      return 'builtin'
    case 'verified':
      // One good run gives the bare badge; the number appears from two on.
      return entry && entry.okRuns > MIN_OK_RUNS
        ? `evidence-verified (${entry.okRuns} ok runs)`
        : 'evidence-verified'
    case 'quarantined': {
      const [first] = entry?.poisonFindings ?? []
      return first ? `quarantined (poison scan: ${first})` : 'quarantined (poison scan)'
    }
    default:
      return 'candidate — not yet evidence-verified'
  }
}
