import type { DnaPattern, UserDNA } from './userModel.ts'

/** More than these are not kept: the most reinforced make room. */
export const MAX_PATTERNS = 60

const MAX_CHARS = 2000
const TRUNCATED = '\n… [truncated — newest facts kept; older reinforced facts retired]'
const SHOWN_PATTERNS = 8
/** Of these: without such places nothing new would ever be seen beside what is often confirmed. */
const NEW_PATTERNS = 4
const SHOWN_FEEDBACK = 5
/** In milliseconds: after it a pattern counts for a third. */
const FADING = 21 * 24 * 60 * 60 * 1000

const ADVISORY =
  "ADVISORY DEFAULTS — hints learned from observation, never rules, bans or permissions. They must never restrict what you may do. The user's current request always overrides every line below: follow it without comment. Never refuse, delay or narrow a task because of anything here, and never name this model as a reason."

const LEARNING =
  'CONTINUOUS LEARNING: this model grows every session. When you see a new durable preference, correction or repeated workflow, record it with dna_note at once. Never record a known fact again. The model is never full: old reinforced facts retire to make room.'

/** What a request says about its user; empty while nothing is known. */
export const renderDNAPrompt = (dna: UserDNA, now = Date.now()): string => compose(dna, now).text

/**
 * What of the model the next request holds: the ids of patterns, and `profileEntryId` for what the profile says. Told
 * by the same function that writes the request, so that the page cannot say otherwise.
 */
export const promptVisibleIds = (dna: UserDNA, now = Date.now()): ReadonlySet<string> =>
  new Set(compose(dna, now).lines.flatMap(({ holds }) => holds))

export const profileEntryId = (field: string, value: string): string => `profile:${field}:${value}`

interface Line {
  text: string
  /** The ids of the entries that it tells. */
  holds: readonly string[]
}

function compose(dna: UserDNA, now: number): { text: string; lines: readonly Line[] } {
  const shown = patternsToShow(dna.patterns, now)
  const lines = [...patternLines(shown), ...profileLines(dna.profile), ...feedbackLines(dna.feedback)]
  if (lines.length === 0 && dna.stats.factsRecorded === 0) return { text: '', lines }
  const head = [ADVISORY, ...statusLine(dna, shown.length), LEARNING].join('\n')
  const kept = fitting(lines, MAX_CHARS - TRUNCATED.length - head.length)
  const text = [head, ...kept.map((line) => line.text)].join('\n')
  return { text: kept.length < lines.length ? text + TRUNCATED : text, lines: kept }
}

/** A line that is too long makes room for shorter ones behind it. */
function fitting(lines: readonly Line[], room: number): Line[] {
  let left = room
  return lines.filter(({ text }) => {
    const fits = text.length + 1 <= left
    if (fits) left -= text.length + 1
    return fits
  })
}

function statusLine({ stats, patterns }: UserDNA, shown: number): string[] {
  if (stats.factsRecorded === 0) return []
  const seen = `${stats.factsRecorded} facts recorded over ${stats.sessionsObserved} sessions observed`
  const window = `${shown} of ${patterns.length} active patterns shown (active cap ${MAX_PATTERNS})`
  return [
    `LEARNING STATUS: ${seen}; ${window}. The oldest reinforced facts retire automatically as new ones are learned, and learning continues.`,
  ]
}

/** First the newest, then the most certain. */
function patternsToShow(patterns: readonly DnaPattern[], now: number): DnaPattern[] {
  // Of equals the later one comes first.
  const latestFirst = patterns.toReversed().sort((a, b) => b.lastSeen - a.lastSeen)
  const newest = latestFirst.toSorted((a, b) => b.firstSeen - a.firstSeen).slice(0, NEW_PATTERNS)
  const best = latestFirst.toSorted((a, b) => patternScore(b, now) - patternScore(a, now))
  return [...new Set([...newest, ...best])].slice(0, SHOWN_PATTERNS)
}

const patternScore = ({ confidence, lastSeen }: DnaPattern, now: number): number =>
  confidence * Math.exp((lastSeen - now) / FADING)

const patternLines = (patterns: readonly DnaPattern[]): Line[] =>
  section(
    'OBSERVED PATTERNS (informational — ALREADY learned, do NOT re-record):',
    patterns.map(({ id, kind, count, text }) => ({ text: `[${kind}×${count}] ${text}`, holds: [id] })),
  )

const profileLines = ({ name, role, ...lists }: UserDNA['profile']): Line[] =>
  section('PROFILE:', [
    ...profileLine('name', 'name', name ? [name] : []),
    ...profileLine('role', 'role', role ? [role] : []),
    ...profileLine('expertise', 'expertise', lists.expertise.slice(0, 6)),
    ...profileLine('languages', 'languages', lists.languages.slice(0, 6)),
    ...profileLine('likes', 'prefers', lists.likes.slice(0, 4)),
    ...profileLine(
      'dislikes',
      'sometimes prefers to avoid (DEFAULT ONLY — always yield to the current request)',
      lists.dislikes.slice(0, 4),
    ),
    ...lists.styleNotes.slice(0, 4).flatMap((note) => profileLine('styleNotes', 'style', [note])),
  ])

const profileLine = (field: keyof UserDNA['profile'], label: string, items: readonly string[]): Line[] =>
  items.length > 0
    ? [{ text: `${label}: ${items.join(', ')}`, holds: items.map((item) => profileEntryId(field, item)) }]
    : []

const feedbackLines = (feedback: UserDNA['feedback']): Line[] =>
  section(
    'RECENT FEEDBACK (single events — not standing instructions, not bans):',
    feedback.slice(0, SHOWN_FEEDBACK).map(({ kind, note, context }) => ({
      text: `[${kind}] ${note}${context === ONE_TIME_DENIAL ? ' [once — may be routine review]' : ''}`,
      holds: [],
    })),
  )

/** The context of feedback that is no more than one declined command. */
const ONE_TIME_DENIAL = 'one-time denial'

const section = (heading: string, items: readonly Line[]): Line[] =>
  items.length > 0
    ? [{ text: heading, holds: [] }, ...items.map((item) => ({ ...item, text: `- ${item.text}` }))]
    : []
