import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { TaskReport } from '../../../../shared/run/events.ts'
import { platform } from '../../../platform/index.ts'
import { appendLines } from '../../../services/log/appendLines.ts'
import { dayName, lineOf, RecordFile, reportLoss, safeName } from './files.ts'

export type JournalEvent =
  | { type: 'tool'; name: string; ok: boolean; ms: number }
  /** A continuation round begins, the first of them with number 1. */
  | { type: 'continue'; round: number }
  | { type: 'preview_open'; hint: string; ws: string }
  | {
      type: 'task_report'
      outcome: TaskReport['outcome']
      stopReason?: string
      files: number
      commands: number
      howToRun?: string
      summary: string
      durationMs: number
    }

export const journalsFolder = (): string => join(platform().paths.userData(), 'journals')

/**
 * Opens the journal of a run: its first line is on disk before the model is asked. All runs that a session starts on
 * one day write to one file. `task` says what it is about. Null when that cannot be written; the run goes on without.
 */
export function startRunJournal(sessionId: string, task: string, workspace: string): RunJournal | null {
  const at = Date.now()
  const path = join(journalsFolder(), dayName(at), `${safeName(sessionId, 120)}.jsonl`)
  try {
    mkdirSync(dirname(path), { recursive: true })
    appendLines(path, lineOf({ type: 'run', at, task, workspace, sessionId }))
    return new RunJournal(path)
  } catch (error) {
    reportLoss(error)
    return null
  }
}

/** What a run leaves behind even if it is killed: its start, the outcome of every tool, its report and its end. */
export class RunJournal {
  private readonly file: RecordFile

  constructor(readonly path: string) {
    this.file = new RecordFile(path)
  }

  /** Also takes lines after the finish, from what outlives the run. */
  event(event: JournalEvent): void {
    this.file.append(lineOf({ at: Date.now(), ...event }))
  }

  finish(outcome: TaskReport['outcome'], summary?: string): void {
    this.file.append(lineOf({ type: 'finish', at: Date.now(), outcome, summary: summary?.slice(0, 600) }))
    this.file.flush()
  }
}
