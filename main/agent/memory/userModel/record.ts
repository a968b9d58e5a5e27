/*
 * Sets the limits of the user model and turns loose data into one. sanitizeDNA rebuilds a model
 * field by field from unknown input, so that a damaged entry is dropped or gets defaults instead
 * of spoiling the rest. mergeDNA joins two models that are already in shape and does not check
 * them again. Nothing here touches a file: the store reads and writes, and calls these functions
 * in between.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { DnaFeedback, DnaPattern, UserDNA } from '../../../../shared/learned/userModel.ts'
import { listIn, textIn, textsIn, timeIn, wholeIn } from '../fields.ts'

export const MAX_FEEDBACK = 40
export const TEXT_CAP = 240
export const NAME_CAP = 80
export const ROLE_CAP = 120
const MAX_PROFILE_ITEMS = 20
const PROFILE_ITEM_CAP = 120
const CONTEXT_CAP = 300
/** Both layers together. */
const MAX_SHOWN_FEEDBACK = 2 * MAX_FEEDBACK
export const FIRST_CONFIDENCE = 0.4
export const MAX_CONFIDENCE = 0.95

export const PROFILE_LISTS = ['expertise', 'languages', 'likes', 'dislikes', 'styleNotes'] as const
type Profile = UserDNA['profile']

/**
 * A function and not a constant, so that each caller gets arrays of its own.
 */
export const emptyDNA = (): UserDNA => ({
  version: 1,
  profile: { expertise: [], languages: [], likes: [], dislikes: [], styleNotes: [] },
  patterns: [],
  feedback: [],
  stats: { sessionsObserved: 0, factsRecorded: 0, updatedAt: 0 },
})

/** The model in whatever a file or a profile holds. What is missing or of another kind is left out. */
export function sanitizeDNA(raw: unknown, now = Date.now()): UserDNA {
  if (!isRecord(raw)) return emptyDNA()
  const stats = isRecord(raw.stats) ? raw.stats : {}
  return {
    version: 1,
    profile: profileIn(isRecord(raw.profile) ? raw.profile : {}),
    patterns: listIn(raw.patterns).flatMap((item) => patternIn(item, now)),
    feedback: listIn(raw.feedback).flatMap((item) => feedbackIn(item, now)),
    stats: {
      sessionsObserved: wholeIn(stats.sessionsObserved, 0),
      factsRecorded: wholeIn(stats.factsRecorded, 0),
      updatedAt: timeIn(stats.updatedAt, 0),
    },
  }
}

const profileIn = (raw: Record<string, unknown>): Profile => ({
  ...named(textIn(raw.name, NAME_CAP), textIn(raw.role, ROLE_CAP)),
  expertise: profileItems(raw.expertise),
  languages: profileItems(raw.languages),
  likes: profileItems(raw.likes),
  dislikes: profileItems(raw.dislikes),
  styleNotes: profileItems(raw.styleNotes),
})

/**
 * Spreading undefined or an empty string adds nothing, so a missing name or role leaves no key
 * behind.
 */
const named = (name: string | undefined, role: string | undefined): Pick<Profile, 'name' | 'role'> => ({
  ...(name && { name }),
  ...(role && { role }),
})

export const profileItems = (raw: unknown): string[] =>
  textsIn(raw, Number.POSITIVE_INFINITY).slice(0, MAX_PROFILE_ITEMS)

const PATTERN_KINDS: readonly unknown[] = ['command', 'workflow', 'style', 'correction']
/**
 * A value of no known kind becomes a workflow, and can then be picked by matureWorkflow.
 */
export const patternKind = (value: unknown): DnaPattern['kind'] =>
  PATTERN_KINDS.includes(value) ? (value as DnaPattern['kind']) : 'workflow'

function patternIn(raw: unknown, now: number): DnaPattern[] {
  if (!isRecord(raw)) return []
  const text = textIn(raw.text, TEXT_CAP)
  if (!text) return []
  // NaN and 0 both fall back to 0.4, while a negative number passes here and is raised to 0 below:
  // 0 becomes 0.4, -1 becomes 0, and 3 becomes 0.95.
  const confidence = Number(raw.confidence) || FIRST_CONFIDENCE
  return [
    {
      id: (typeof raw.id === 'string' && raw.id.slice(0, 64)) || randomUUID(),
      kind: patternKind(raw.kind),
      text,
      count: wholeIn(raw.count, 1, 10_000),
      firstSeen: timeIn(raw.firstSeen, now),
      lastSeen: timeIn(raw.lastSeen, now),
      confidence: Math.min(MAX_CONFIDENCE, Math.max(0, confidence)),
    },
  ]
}

export const feedbackKind = (value: unknown): DnaFeedback['kind'] =>
  value === 'praise' || value === 'preference' ? value : 'correction'

function feedbackIn(raw: unknown, now: number): DnaFeedback[] {
  if (!isRecord(raw)) return []
  const entry = feedbackEntry(raw.kind, textIn(raw.note, TEXT_CAP), raw.context, timeIn(raw.ts, now))
  return entry.note ? [entry] : []
}

/**
 * A blank context is left out together with its key; any other is stored untrimmed, up to its
 * limit.
 */
export function feedbackEntry(kind: unknown, note: string, context: unknown, ts: number): DnaFeedback {
  const told = typeof context === 'string' && context.trim() ? { context: context.slice(0, CONTEXT_CAP) } : {}
  return { ts, kind: feedbackKind(kind), note: note.slice(0, TEXT_CAP), ...told }
}

/** The user's own model with a folder's laid over it. */
export function mergeDNA(global: UserDNA | null, folder: UserDNA | null): UserDNA {
  const own = global ?? emptyDNA()
  // Here the caller gets the user's own model itself, not a copy.
  if (!folder) return own
  const patterns = new Map(own.patterns.map((pattern) => [pattern.id, pattern]))
  for (const pattern of folder.patterns) {
    const known = patterns.get(pattern.id)
    // At equal times the user's own pattern stays. One that is replaced keeps its place in the
    // order, as a Map does not move a known key.
    if (!known || pattern.lastSeen > known.lastSeen) patterns.set(pattern.id, pattern)
  }
  // An event found in both layers has the same time and note, and is kept once, in the folder's
  // version, since the later entry wins. Different notes of one millisecond stay apart.
  const feedback = new Map(
    [...own.feedback, ...folder.feedback].map((entry) => [`${entry.ts}|${entry.note}`, entry]),
  )
  // The folder's items go first, so its spelling holds and the limit on items cuts the user's own.
  // "Tabs" laid over "tabs" and "Spaces" gives "Tabs" and "Spaces".
  const both = (key: (typeof PROFILE_LISTS)[number]) =>
    dedupeStrings([...folder.profile[key], ...own.profile[key]])
  return {
    version: 1,
    profile: {
      ...named(folder.profile.name ?? own.profile.name, folder.profile.role ?? own.profile.role),
      expertise: both('expertise'),
      languages: both('languages'),
      likes: both('likes'),
      dislikes: both('dislikes'),
      styleNotes: both('styleNotes'),
    },
    patterns: [...patterns.values()],
    feedback: [...feedback.values()].sort((a, b) => b.ts - a.ts).slice(0, MAX_SHOWN_FEEDBACK),
    stats: {
      sessionsObserved: own.stats.sessionsObserved + folder.stats.sessionsObserved,
      factsRecorded: own.stats.factsRecorded + folder.stats.factsRecorded,
      updatedAt: Math.max(own.stats.updatedAt, folder.stats.updatedAt),
    },
  }
}

/** Each once, whatever its letter case: the first spelling holds. */
export function dedupeStrings(items: readonly string[]): string[] {
  const kept = new Map<string, string>()
  for (const item of items.map((each) => each.trim())) {
    const key = item.toLowerCase()
    // The key is the whole trimmed text, and only the stored value is cut: two long items that
    // differ after 120 characters both stay.
    if (item && !kept.has(key)) kept.set(key, item.slice(0, PROFILE_ITEM_CAP))
  }
  return [...kept.values()].slice(0, MAX_PROFILE_ITEMS)
}
