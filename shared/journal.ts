/** One file of journals. It may hold several runs: the first gives the start and the task, the last the outcome. */
export interface JournalSummary {
  file: string
  sessionId: string
  /** What the user has asked for; only "chat" and its like in older files. */
  task: string
  /** 0 when the file does not say. */
  at: number
  /** Absent when the last run was killed, or is still working. */
  outcome?: string
  /** Lines after the first; a very long file is counted only in part. */
  events: number
}

/** A line of a journal. It may be older than this program, so it can hold anything. */
export type JournalLine = Readonly<Record<string, unknown>>
