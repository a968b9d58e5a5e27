/*
 * Merges learned profile entries and patterns into the user model, and says whether that changed
 * anything. Each text passes `mayLearn` first; then it either strengthens an entry that is already
 * known or becomes a new one. The helpers change the model they are given in place and return only
 * a flag, so the limits on patterns and feedback are applied once, after both have run.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { MAX_PATTERNS } from '../../../../shared/learned/promptPatterns.ts'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { retireMostReinforced, sameText } from '../facts.ts'
import { listIn, textIn } from '../fields.ts'
import { learnable } from '../learnable.ts'
import {
  dedupeStrings,
  FIRST_CONFIDENCE,
  MAX_CONFIDENCE,
  MAX_FEEDBACK,
  NAME_CAP,
  PROFILE_LISTS,
  patternKind,
  ROLE_CAP,
  sanitizeDNA,
  TEXT_CAP,
} from './record.ts'

const MIN_CHARS = 4

/**
 * The model with what somebody has learned: the answer of a learner, or one note of the agent. What is in no usable
 * shape, or may not be learned, is left out.
 */
export function mergeExtraction(
  existing: UserDNA,
  extracted: unknown,
  now = Date.now(),
): { dna: UserDNA; changed: boolean } {
  const dna = sanitizeDNA(existing, now)
  if (!isRecord(extracted)) return { dna, changed: false }
  const hasProfile = addToProfile(dna, extracted.profile_additions)
  // Called on a line of its own: joined to the call above by `||`, it would be skipped whenever
  // the profile had changed.
  const hasPatterns = addPatterns(dna, listIn(extracted.patterns_additions), now)
  if (!hasProfile && !hasPatterns) return { dna, changed: false }
  dna.patterns = retireMostReinforced(dna.patterns, MAX_PATTERNS).kept
  dna.feedback = dna.feedback.slice(0, MAX_FEEDBACK)
  dna.stats.updatedAt = now
  return { dna, changed: true }
}

function addToProfile({ profile }: UserDNA, additions: unknown): boolean {
  if (!isRecord(additions)) return false
  let changed = false
  for (const key of PROFILE_LISTS) {
    const items = listIn(additions[key]).flatMap((item) => mayLearn(item, Number.POSITIVE_INFINITY) ?? [])
    const merged = dedupeStrings([...profile[key], ...items])
    // The same length after merging means that all items were known, which is no change.
    if (items.length === 0 || merged.length === profile[key].length) continue
    profile[key] = merged
    changed = true
  }
  for (const [key, limit] of [['name', NAME_CAP] as const, ['role', ROLE_CAP] as const]) {
    const text = mayLearn(additions[key], limit)
    // Name and role only fill a gap; what is already there stays.
    if (!text || profile[key]) continue
    profile[key] = text
    changed = true
  }
  return changed
}

function addPatterns(dna: UserDNA, additions: unknown[], now: number): boolean {
  // New patterns are entered here too, so a text that comes twice in one answer is added once and
  // then counted.
  const known = new Map(dna.patterns.map((pattern) => [keyOf(pattern.text), pattern]))
  let changed = false
  for (const addition of additions) {
    if (!isRecord(addition)) continue
    const text = mayLearn(addition.text, TEXT_CAP)
    if (!text || text.length < MIN_CHARS) continue
    const kind = patternKind(addition.kind)
    const same = known.get(keyOf(text))
    if (same) {
      same.count += 1
      same.lastSeen = now
      // Grows with each telling: the second makes the count 2 and adds 0.3 to the first
      // confidence, up to the maximum.
      same.confidence = Math.min(MAX_CONFIDENCE, FIRST_CONFIDENCE + 0.15 * same.count)
      // A known pattern can become a correction, but another kind never turns it back here.
      if (kind === 'correction') same.kind = kind
    } else {
      const pattern = { id: randomUUID(), kind, text, count: 1, firstSeen: now, lastSeen: now }
      const added = { ...pattern, confidence: FIRST_CONFIDENCE }
      dna.patterns.push(added)
      known.set(keyOf(text), added)
      dna.stats.factsRecorded += 1
    }
    changed = true
  }
  return changed
}

const keyOf = (text: string): string => sameText(text).slice(0, TEXT_CAP)

/**
 * The whole text is judged before it is cut, so words beyond the limit can still rule it out.
 */
const mayLearn = (value: unknown, limit: number): string | null =>
  learnable(textIn(value, Number.POSITIVE_INFINITY))?.slice(0, limit) ?? null
