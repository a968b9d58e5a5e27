/*
 * Explains the stored knowledge about the user as one flat list: first the learned patterns, then
 * the declared profile values. Both are brought into the same shape, so that a single kind of card
 * can show them. The set of visible ids is worked out once and then asked for each entry, while
 * confidence, evidence and reason codes are derived separately for patterns and profile values.
 */
import { profileEntryId, promptVisibleIds } from '../../../../shared/learned/promptPatterns.ts'
import type { DnaFeedback, DnaPattern, UserDNA } from '../../../../shared/learned/userModel.ts'
import { clipText, tokenizeWords, tokenOverlap } from './words.ts'

export interface AutopsyFinding {
  id: string
  kind: DnaPattern['kind'] | 'profile'
  text: string
  /** Null for what the user has declared. */
  confidence: number | null
  /** How that number comes about. */
  confidenceBasis: string
  /** How often it was seen; 0 for what the user has declared. */
  sightings: number
  promptVisible: boolean
  evidence: Evidence[]
  why: WhyCode[]
}

interface Evidence {
  source: 'feedback' | 'profile'
  detail: string
  /**
   * Missing for evidence from the profile, which has no time of its own.
   */
  at?: number
  /**
   * The stored context of a feedback, or the name of the field for a profile value.
   */
  context?: string
}

export const WHY_LABELS = {
  STORED_REPETITION: { en: 'repeated', ar: 'تكرّر' },
  STORED_CONFIDENCE: { en: 'stored score', ar: 'درجة محفوظة' },
  EXPLICIT_FEEDBACK: { en: 'your feedback', ar: 'ملاحظتك' },
  PROFILE_FIELD: { en: 'declared', ar: 'مُصرَّح به' },
  PROMPT_VISIBLE: { en: 'in next prompt', ar: 'في الموجّه التالي' },
  NOT_PROMPT_VISIBLE: { en: 'not in prompt', ar: 'خارج الموجّه' },
  LEGACY_CONFIDENCE: { en: 'edited score', ar: 'درجة معدَّلة' },
}
export type WhyCode = keyof typeof WHY_LABELS

/**
 * The first matches in stored order are kept, not the closest ones.
 */
const MAX_EVIDENCE = 3
/**
 * Also the order in which the profile findings appear.
 */
const PROFILE_FIELDS = ['name', 'role', 'expertise', 'languages', 'likes', 'dislikes', 'styleNotes'] as const

/**
 * Why the program believes what it has learned about its user, entry by entry, from the stored fields alone. With the
 * user model switched off, no request holds any of it.
 */
export function buildDnaAutopsy(dna: UserDNA, isUsed: boolean, now = Date.now()): AutopsyFinding[] {
  const visible = isUsed ? promptVisibleIds(dna, now) : new Set<string>()
  // A profile field may hold one value, a list or nothing. Wrapping and flattening turns each of
  // these into a list, so an unset field adds no finding and three languages add three.
  return [
    ...dna.patterns.map((pattern) => patternFinding(pattern, dna.feedback, visible.has(pattern.id))),
    ...PROFILE_FIELDS.flatMap((field) =>
      [dna.profile[field] ?? []].flat().map((value) => profileFinding(field, value, visible)),
    ),
  ]
}

/**
 * A feedback counts as evidence when its note or its context is related to the text, and
 * EXPLICIT_FEEDBACK is given only if one was found. The confidence is held between 0 and 1 for
 * display, but the basis quotes the stored number unchanged.
 */
function patternFinding(
  pattern: DnaPattern,
  feedback: readonly DnaFeedback[],
  promptVisible: boolean,
): AutopsyFinding {
  const { id, kind, text, count, confidence } = pattern
  const evidence = feedback
    .filter(({ note, context = '' }) => textsRelated(text, note) || textsRelated(text, context))
    .slice(0, MAX_EVIDENCE)
    .map(feedbackEvidence)
  // The score that the count alone would give: 2 sightings make 0.7, and from 4 on the cap of 0.95
  // holds, as 0.4 + 0.6 would be 1.
  const rule = Math.min(0.95, 0.4 + 0.15 * count)
  // Leaves room for small differences: with a count of 2, a stored 0.71 still passes as the result
  // of the rule, whereas 0.8 is reported as kept and adds LEGACY_CONFIDENCE.
  const isByRule = Math.abs(confidence - rule) < 0.02
  return {
    id,
    kind,
    text: clipText(text, 300).text,
    confidence: Math.min(1, Math.max(0, confidence)),
    confidenceBasis: isByRule
      ? `min(0.95, 0.4 + 0.15 × ${count}) — dna:478`
      : `stored value ${confidence} kept as-is (rule expects ${rule.toFixed(2)}) — dna:478`,
    sightings: count,
    promptVisible,
    evidence,
    why: [
      'STORED_REPETITION',
      'STORED_CONFIDENCE',
      ...(evidence.length > 0 ? ['EXPLICIT_FEEDBACK' as const] : []),
      ...(isByRule ? [] : ['LEGACY_CONFIDENCE' as const]),
      promptVisible ? 'PROMPT_VISIBLE' : 'NOT_PROMPT_VISIBLE',
    ],
  }
}

const feedbackEvidence = ({ note, ts, context }: DnaFeedback): Evidence => ({
  source: 'feedback',
  detail: clipText(note, 300).text,
  at: ts,
  ...(context && { context: clipText(context, 200).text }),
})

/**
 * The id is built from field and value and then looked up among the visible ones, so it has to be
 * formed by the shared helper. The reason stays PROFILE_FIELD in either case; only promptVisible
 * tells whether a prompt holds the value.
 */
function profileFinding(field: string, value: string, visible: ReadonlySet<string>): AutopsyFinding {
  const id = profileEntryId(field, value)
  return {
    id,
    kind: 'profile',
    text: clipText(value, 200).text,
    confidence: null,
    confidenceBasis: 'declared in profile — no confidence score is stored (dna:191)',
    sightings: 0,
    promptVisible: visible.has(id),
    evidence: [{ source: 'profile', detail: clipText(value, 300).text, context: field }],
    why: ['PROFILE_FIELD'],
  }
}

const LONG_WORD = 6

/** Whether a note speaks of a pattern: they share two words, or a long one. */
export function textsRelated(pattern: string, note: string): boolean {
  // A single shared word is enough from six letters on: “python” alone links the two texts, while
  // “dark” needs a second word beside it.
  const [words, others] = [tokenizeWords(pattern), tokenizeWords(note)]
  return (
    tokenOverlap(words, others) >= 2 ||
    words.some((word) => word.length >= LONG_WORD && others.includes(word))
  )
}
