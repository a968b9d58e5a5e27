import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { learnable } from '../learnable.ts'
import { tell } from '../told.ts'
import { mergeExtraction } from './merge.ts'
import { feedbackEntry, MAX_FEEDBACK } from './record.ts'
import { changeDNA, emitDNAEvent } from './store.ts'

/* Each of these is one step, from reading the model to writing it, and fails when that can't be written. */

const REPEATED_WITHIN = 60 * 60 * 1000

/** Takes in the answer of a learner. A run that has taught nothing was observed all the same. */
export function mergeExtractionInto(extracted: unknown, now = Date.now()): boolean {
  let learned = false
  changeDNA((before) => {
    const { dna, changed } = mergeExtraction(before, extracted, now)
    learned = changed
    const sessionsObserved = dna.stats.sessionsObserved + 1
    return { ...dna, stats: { ...dna.stats, sessionsObserved, updatedAt: now } }
  })
  emitDNAEvent('updated', { reason: learned ? 'extraction' : 'session' })
  return learned
}

/** What the user said of an answer or a command. */
export const recordFeedback = (kind: string, note: string, context?: string): boolean =>
  changeDNA((dna) => addFeedback(dna, { kind, note, context }))

/** Null when there is nothing to keep: the same words within an hour are the same event. */
export function addFeedback(
  dna: UserDNA,
  { kind, note, context }: { kind: unknown; note: string; context?: string | undefined },
  now = Date.now(),
): UserDNA | null {
  const entry = feedbackEntry(kind, learnable(note) ?? '', context, now)
  const isSame = (before: UserDNA['feedback'][number]) =>
    before.note === entry.note && now - before.ts < REPEATED_WITHIN
  return entry.note && !dna.feedback.some(isSame) ? withFeedback(dna, entry, now) : null
}

/** What the agent itself has noted. Told again, it counts for more. */
export function recordAgentNote(kind: string, note: string, now = Date.now()): boolean {
  const text = learnable(note)
  if (!text) return false
  const patternKind = kind === 'workflow' || kind === 'correction' ? kind : 'style'
  const feedbackKind = kind === 'correction' ? kind : 'preference'
  const entry = feedbackEntry(feedbackKind, text, 'dna_note tool', now)
  const recorded = changeDNA((before) => {
    const { dna, changed } = mergeExtraction(
      before,
      { patterns_additions: [{ kind: patternKind, text }] },
      now,
    )
    return changed ? withFeedback(dna, entry, now) : null
  })
  if (recorded) {
    tell()
    emitDNAEvent('updated', { reason: 'note' })
  }
  return recorded
}

const withFeedback = (dna: UserDNA, entry: UserDNA['feedback'][number], now: number): UserDNA => ({
  ...dna,
  feedback: [entry, ...dna.feedback].slice(0, MAX_FEEDBACK),
  stats: { ...dna.stats, updatedAt: now },
})
