import { readdirSync } from 'node:fs'
import { basename, extname, join, resolve } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { JournalLine, JournalSummary } from '../../../../shared/journal.ts'
import { isInside } from '../../../services/files/roots.ts'
import { clampCount, lastRecord, readWindow } from './files.ts'
import { journalsFolder } from './journal.ts'

const HEAD_BYTES = 64 * 1024
const OUTCOME_BYTES = 4 * 1024
const TAIL_BYTES = 512 * 1024

/** The latest journals, the newest first. */
export function listJournals(limit = 20): JournalSummary[] {
  const count = clampCount(limit, 20, 200)
  const root = journalsFolder()
  const days = namesIn(root).filter((name) => /^\d{4}-\d{2}-\d{2}$/.test(name))
  const found: JournalSummary[] = []
  for (const day of days.sort().reverse()) {
    // A file may have been started long before another of its day, so some more are read than are wanted.
    if (found.length >= count * 3) break
    const files = namesIn(join(root, day)).filter((name) => name.endsWith('.jsonl'))
    found.push(...files.flatMap((name) => summaryOf(join(root, day, name)) ?? []))
  }
  return found.sort((a, b) => b.at - a.at).slice(0, count)
}

/** The last lines of a journal, the oldest first. Lines that a crash has torn are left out. */
export function readJournal(file: string, maxLines = 200): JournalLine[] {
  try {
    const lines = readWindow(file, TAIL_BYTES, 'end')
      .text.split('\n')
      .filter((line) => line.trim())
    return lines
      .slice(-clampCount(maxLines, 200, 1000))
      .map(parseRecord)
      .filter((record) => record !== null)
  } catch {
    return []
  }
}

/** The same for the page, which may read journals and nothing else. */
export function readJournalForPage(file: string, maxLines?: number): JournalLine[] {
  const path = resolve(file.trim())
  if (extname(path).toLowerCase() !== '.jsonl' || !isInside(journalsFolder(), path)) {
    throw new Error(
      `JOURNAL_PATH_FORBIDDEN: ${basename(file).slice(0, 120)} is not a journal under <userData>/journals`,
    )
  }
  return readJournal(path, maxLines)
}

function summaryOf(file: string): JournalSummary | null {
  try {
    const { text, whole } = readWindow(file, HEAD_BYTES, 'start')
    const lines = text.split('\n')
    const rest = lines.pop() ?? ''
    const header = parseRecord(lines[0] ?? '')
    const count = lines.length + (whole && rest.trim() ? 1 : 0)
    const last = lastRecord(readWindow(file, OUTCOME_BYTES, 'end').text)
    return {
      file,
      sessionId: textOf(header?.sessionId) ?? basename(file, '.jsonl'),
      task: textOf(header?.task) ?? '',
      at: typeof header?.at === 'number' ? header.at : 0,
      ...(last?.type === 'finish' && typeof last.outcome === 'string' && { outcome: last.outcome }),
      events: Math.max(0, count - 1),
    }
  } catch {
    return null
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null)
