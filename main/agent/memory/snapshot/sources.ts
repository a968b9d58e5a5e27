/*
 * Gathers texts for a snapshot from two places, the playbook and the journals of earlier runs, and
 * brings both into the same shape. Journals are chosen by day, newest first, read from their end,
 * and gone through line by line, where each `run` line decides whether the lines after it concern
 * this folder. Nothing is counted or merged here, so a text may occur twice. A folder or journal
 * that can't be read adds nothing, and the rest still counts.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { PlaybookData } from '../../../../shared/learned/playbook.ts'
import { logLine } from '../../../services/log/log.ts'
import { readWindow, safeName } from '../../engine/records/files.ts'
import { journalsFolder } from '../../engine/records/journal.ts'
import { textIn, textsIn, timeIn } from '../fields.ts'
import { FACT_TEXT_CAP, TASK_TEXT_CAP } from './record.ts'

export interface GatheredFacts {
  task: string
  decisions: string[]
  files: string[]
  preferences: string[]
  pending: string[]
}

/**
 * Made anew for each call, since `addEvent` pushes into these lists.
 */
const nothing = (): GatheredFacts => ({ task: '', decisions: [], files: [], preferences: [], pending: [] })

/**
 * The prefix counts towards the cap, so a long lesson loses its end. `formsOfLesson` has to build
 * the very same strings, or a stored lesson would not be recognised.
 */
const recipe = (text: string) => `recipe: ${text}`.slice(0, FACT_TEXT_CAP)
const pitfall = (text: string) => `avoid: ${text}`.slice(0, FACT_TEXT_CAP)

export function readPlaybookFacts({ worked, failed, preferences, recipes }: PlaybookData): GatheredFacts {
  return {
    ...nothing(),
    preferences: preferences.map(({ text }) => text),
    decisions: [
      ...failed.map(({ text }) => pitfall(text)),
      ...[...recipes, ...worked].map(({ text }) => recipe(text)),
    ],
  }
}

/** All that a snapshot may call a lesson of the playbook. */
export const formsOfLesson = (text: string): string[] => [text, recipe(text), pitfall(text)]

/**
 * Counts the day folders that exist, not days of the calendar: after a long pause, older ones are
 * still read.
 */
const MAX_DAYS = 7
const MAX_FILES = 3
const TAIL_BYTES = 512 * 1024

interface JournalQuery {
  workspace: string
  sessionId?: string | undefined
  /** What was written before is known already, or was forgotten. */
  since: number
}

/** What the runs of a conversation have left in their journals. */
export function readJournalFacts({ workspace, sessionId, since }: JournalQuery): GatheredFacts {
  const facts = nothing()
  for (const path of journalFiles(sessionId)) {
    // A run that names no folder counts as here, and so do lines before the first `run`.
    let isHere = true
    for (const line of linesOf(path)) {
      const event = parseRecord(line)
      if (!event) continue
      if (event.type === 'run') isHere = !event.workspace || event.workspace === workspace
      // With `since` at 1000, an event of 1000 is left out and one of 1001 is taken, so nothing
      // from the moment of the last refresh counts again.
      if (isHere && timeIn(event.at, since + 1) > since) addEvent(facts, event)
    }
  }
  return facts
}

function journalFiles(sessionId: string | undefined): string[] {
  const start = sessionId ? safeName(sessionId, 120) : ''
  // Names like 2026-05-03 sort by time as plain text, so the reversed list starts with the newest
  // day.
  const days = namesIn(journalsFolder())
    .filter((name) => /^\d{4}-\d\d-\d\d$/.test(name))
    .toReversed()
    .slice(0, MAX_DAYS)
  const files = days.flatMap((day) =>
    namesIn(join(journalsFolder(), day))
      .filter((name) => name.startsWith(start) && name.endsWith('.jsonl'))
      .map((name) => join(journalsFolder(), day, name)),
  )
  // The limit spans all days: two files on the newest day and four on the one before give those
  // two and one more.
  return files.slice(0, MAX_FILES)
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder).sort()
  } catch {
    // Nothing was run yet.
    return []
  }
}

function linesOf(path: string): string[] {
  try {
    return readWindow(path, TAIL_BYTES, 'end').text.split('\n')
  } catch (error) {
    logLine('info', 'memory', `A journal could not be read: ${error}`)
    return []
  }
}

/**
 * Adds to `facts` in place. The lists and paths below are taken from events of any type, not only
 * from reports.
 */
function addEvent(facts: GatheredFacts, event: Record<string, unknown>): void {
  const texts = (key: string) => textsIn(event[key], FACT_TEXT_CAP)
  if (event.type === 'run') {
    const task = textIn(event.task, TASK_TEXT_CAP)
    // Most runs only say of which kind they are.
    if (!/^(?:chat|compact|init)$/i.test(task)) facts.task ||= task
  }
  if (event.type === 'task_report' || event.type === 'finish') {
    const summary = textIn(event.summary, 200)
    const command = textIn(event.howToRun, 160)
    if (summary) facts.decisions.push(`outcome: ${textIn(event.outcome, 40) || 'unknown'} — ${summary}`)
    if (command) facts.decisions.push(recipe(`verify with: ${command}`))
  }
  facts.decisions.push(...texts('decisions'))
  facts.files.push(...texts('files'), ...texts('filesTouched'))
  facts.preferences.push(...texts('preferences'))
  facts.pending.push(...texts('pending'), ...texts('pendingSteps'), ...texts('nextSteps'))
  const path = textIn(event.path, 200) || textIn(event.file, 200)
  if (path) facts.files.push(path)
}
