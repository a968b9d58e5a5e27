/*
 * Keeps one row a day on how much the user model holds, and turns the rows into the figures and
 * the growth curve of the page. Writing and reading meet only in the stored file, by the UTC date.
 * A failed write is logged and goes no further, so learning doesn't depend on it.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { MAX_PATTERNS } from '../../../../shared/learned/promptPatterns.ts'
import type { DnaStats, UserDNA } from '../../../../shared/learned/userModel.ts'
import { platform } from '../../../platform/index.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'
import { wholeIn } from '../fields.ts'

interface DnaStatsRow {
  /** In UTC, as "2026-05-03". */
  date: string
  /** What was known at the end of that day. */
  patterns: number
  /** All that was ever learned. */
  facts: number
}

/**
 * Rows, not days: a day on which nothing was logged takes no place.
 */
const MAX_ROWS = 90
const SHOWN_DAYS = 14
const DAY = 24 * 60 * 60 * 1000

const path = () => join(platform().paths.userData(), 'dna-stats.json')
const log = jsonStore<DnaStatsRow[]>(
  path,
  (raw) => (Array.isArray(raw) ? raw.flatMap(rowIn) : null),
  () => [],
)

function rowIn(raw: unknown): DnaStatsRow[] {
  if (!isRecord(raw) || typeof raw.date !== 'string') return []
  const patterns = wholeIn(raw.patterns, 0)
  // A row without `facts` takes its number of patterns instead.
  return [{ date: raw.date, patterns, facts: raw.facts === undefined ? patterns : wholeIn(raw.facts, 0) }]
}

const dayOf = (time: number): string => new Date(time).toISOString().slice(0, 10)

/** Notes how far the model has come today. */
export function logStats(patterns: number, facts = patterns, now = Date.now()): void {
  const date = dayOf(now)
  try {
    log.change((rows) => {
      // A later call on the same day replaces that day's row, so the list holds the latest state.
      // Only the last row is compared, as rows are added in order of time.
      const before = rows.at(-1)?.date === date ? rows.slice(0, -1) : rows
      return [...before, { date, patterns, facts }].slice(-MAX_ROWS)
    })
  } catch (error) {
    logLine('warn', 'memory', `The growth of the user model is not recorded: ${error}`)
  }
}

export const clearGrowth = (): void => rmSync(path(), { force: true })

/** How the model grows, for the page. */
export function dnaStats({ stats, patterns, feedback }: UserDNA, now = Date.now()): DnaStats {
  const facts = new Map(log.read().map((row) => [row.date, row.facts]))
  return {
    sessionsObserved: stats.sessionsObserved,
    patterns: patterns.length,
    factsRecorded: stats.factsRecorded,
    patternCap: MAX_PATTERNS,
    atCap: patterns.length >= MAX_PATTERNS,
    feedback: feedback.length,
    growth: Array.from({ length: SHOWN_DAYS }, (_, index) => {
      // Index 0 is 13 days ago and index 13 is today. A day without a row shows 0, not the value
      // of the day before.
      const date = dayOf(now - (SHOWN_DAYS - 1 - index) * DAY)
      return { date, count: facts.get(date) ?? 0 }
    }),
  }
}
