/*
 * Renders a user model as the text block that goes into a request. Patterns are ranked by age and
 * certainty, then patterns, profile and feedback each become lines under a heading, and fill packs
 * them behind a fixed head until the character limit is reached. Nothing here changes the model or
 * keeps state, and the clock is passed down as now, so one rendering ranks by a single moment.
 */
import type { DnaPattern, UserDNA } from '../../../../shared/learned/userModel.ts'
import { MAX_PATTERNS } from './record.ts'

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
export function renderDNAPrompt(dna: UserDNA, now = Date.now()): string {
  const shown = patternsToShow(dna.patterns, now)
  const lines = [...patternLines(shown), ...profileLines(dna.profile), ...feedbackLines(dna.feedback)]
  // Facts may have been recorded and since forgotten: then no lines are left, but the head with
  // its status line is still sent.
  if (lines.length === 0 && dna.stats.factsRecorded === 0) return ''
  const head = [ADVISORY, ...statusLine(dna, shown.length), LEARNING].join('\n')
  return fill(head, lines)
}

/** A line that is too long makes room for shorter ones behind it. */
function fill(head: string, lines: readonly string[]): string {
  // Room for the notice is set aside before it is known whether one is needed, so adding it can't
  // break the limit. The + 1 below is the newline before each line. With 100 left, a line of 120
  // is skipped, and one of 40 behind it still goes in and leaves 59.
  let left = MAX_CHARS - TRUNCATED.length - head.length
  const kept = lines.filter((line) => {
    const fits = line.length + 1 <= left
    if (fits) left -= line.length + 1
    return fits
  })
  const text = [head, ...kept].join('\n')
  return kept.length < lines.length ? text + TRUNCATED : text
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
  // Both lists hold the same objects, so the Set drops the second mention of a pattern, and it
  // keeps the order of insertion. Of ten patterns the four newest come first, then the four best
  // of the other six.
  return [...new Set([...newest, ...best])].slice(0, SHOWN_PATTERNS)
}

/**
 * Confidence shrinks by a factor of e in 21 days: 0.9 last seen 21 days ago scores 0.33, and falls
 * behind a fresh 0.4.
 */
export const patternScore = ({ confidence, lastSeen }: DnaPattern, now = Date.now()): number =>
  confidence * Math.exp((lastSeen - now) / FADING)

const patternLines = (patterns: readonly DnaPattern[]): string[] =>
  section(
    'OBSERVED PATTERNS (informational — ALREADY learned, do NOT re-record):',
    patterns.map(({ kind, count, text }) => `[${kind}×${count}] ${text}`),
  )

const profileLines = (profile: UserDNA['profile']): string[] =>
  section('PROFILE:', [
    ...labelled('name', profile.name ? [profile.name] : []),
    ...labelled('role', profile.role ? [profile.role] : []),
    ...labelled('expertise', profile.expertise.slice(0, 6)),
    ...labelled('languages', profile.languages.slice(0, 6)),
    ...labelled('prefers', profile.likes.slice(0, 4)),
    ...labelled(
      'sometimes prefers to avoid (DEFAULT ONLY — always yield to the current request)',
      profile.dislikes.slice(0, 4),
    ),
    ...profile.styleNotes.slice(0, 4).map((note) => `style: ${note}`),
  ])

const labelled = (label: string, items: readonly string[]): string[] =>
  items.length > 0 ? [`${label}: ${items.join(', ')}`] : []

/**
 * The first five are taken without sorting; mergeDNA hands its feedback over newest first.
 */
const feedbackLines = (feedback: UserDNA['feedback']): string[] =>
  section(
    'RECENT FEEDBACK (single events — not standing instructions, not bans):',
    feedback
      .slice(0, SHOWN_FEEDBACK)
      .map(
        ({ kind, note, context }) =>
          `[${kind}] ${note}${context === ONE_TIME_DENIAL ? ' [once — may be routine review]' : ''}`,
      ),
  )

/** The context of feedback that is no more than one declined command. */
export const ONE_TIME_DENIAL = 'one-time denial'

/**
 * Without items there is no heading either, so an empty model yields no lines at all, which
 * renderDNAPrompt checks.
 */
const section = (heading: string, items: readonly string[]): string[] =>
  items.length > 0 ? [heading, ...items.map((item) => `- ${item}`)] : []
