import { isRecord } from '../../../shared/base/isRecord.ts'
import { oneLine, trimmedText } from '../../../shared/base/text.ts'
import { uiStrings } from '../../i18n/dictionary.ts'
import type { Translate } from '../../i18n/translator.ts'
import { formatTimeOfDay } from '../../lib/format/timeOfDay.ts'
import { ask } from '../../store/bridge.ts'

/** What the last runs have left behind. Any of it may be missing but the file. */
export interface Journal {
  file: string
  sessionId: string
  task: string
  /** 0 when the journal does not say. */
  at: number
  outcome: string
}

const SHOWN = 6
const TASK_LENGTH = 60

/** The newest first. An answer of another shape counts as none. */
export async function lastJournals(): Promise<Journal[]> {
  const answer = await ask('journalList', SHOWN)
  return Array.isArray(answer) ? answer.flatMap((entry) => readJournal(entry) ?? []) : []
}

function readJournal(entry: unknown): Journal | null {
  if (!isRecord(entry) || !trimmedText(entry.file)) return null
  return {
    file: trimmedText(entry.file),
    sessionId: trimmedText(entry.sessionId),
    task: trimmedText(entry.task),
    at: Number(entry.at) || 0,
    outcome: trimmedText(entry.outcome),
  }
}

/** "10:42 AM · chat · completed" */
export function journalLabel(
  { file, sessionId, task, at, outcome }: Journal,
  language: string,
  t: Translate,
): string {
  const key = `pal.journal.outcome.${outcome}`
  const time = at > 0 && formatTimeOfDay(at, language)
  const what = oneLine(task || sessionId || file, TASK_LENGTH)
  return [time, what, uiStrings.has(key) ? t(key) : outcome].filter(Boolean).join(' · ')
}
