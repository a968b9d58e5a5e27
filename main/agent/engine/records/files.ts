import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { errorCode } from '../../../services/files/errorCode.ts'
import { logOnce } from '../../../services/log/logOnce.ts'

/* What the journal and the trace have in common: files of JSON lines in one folder a day. */

/** The local day, as "2026-05-03". */
export function dayName(time: number): string {
  const date = new Date(time)
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

/** A session id as a part of a file name. */
export const safeName = (id: string, maxLength: number): string =>
  (id || 'session').replace(/[^A-Za-z0-9._-]+/g, '_').slice(0, maxLength)

const inFlight = new Set<Promise<void>>()

/** Everything that was handed to a file is on disk, or lost for good. For whoever is about to end the program. */
export async function recordsWritten(): Promise<void> {
  while (inFlight.size > 0) await Promise.all(inFlight)
}

/** A record as it stands in its file. */
export const lineOf = (record: object): string => `${JSON.stringify(record)}\n`

const FLUSH_MS = 120
const MAX_PENDING_LINES = 24

/**
 * Appends to one file, a few lines at a time, since opening it costs more than a line does. Records must never hold up a
 * run or end it: nobody waits, and what cannot be written is lost.
 */
export class RecordFile {
  private pending: string[] = []
  private timer: NodeJS.Timeout | null = null
  private last: Promise<void> = Promise.resolve()
  /** A full disk may have taken the beginning of a line. */
  private torn = false

  constructor(readonly path: string) {}

  append(line: string): void {
    this.pending.push(line)
    if (this.pending.length >= MAX_PENDING_LINES) this.flush()
    else this.timer ??= setTimeout(() => this.flush(), FLUSH_MS).unref()
  }

  /** Writes at once what has come so far: a beginning or an end is worth more than the lines between. */
  flush(): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = null
    const text = this.pending.join('')
    this.pending = []
    const write = async () => {
      const lines = this.torn ? `\n${text}` : text
      this.torn = true
      await appendFile(this.path, lines, { mode: 0o600 })
      this.torn = false
    }
    const done = this.last.then(write).catch(reportLoss)
    this.last = done
    inFlight.add(done)
    void done.then(() => inFlight.delete(done))
  }
}

/** Once for each cause: it will hold for the next run too. */
export function reportLoss(error: unknown): void {
  logOnce('warn', 'agent', `runs are not recorded: ${errorCode(error) || messageOf(error)}`)
}

export interface FileWindow {
  text: string
  /** The window holds the whole file. */
  whole: boolean
}

/** The beginning or the end of a file, at most so many bytes. Throws when it cannot be read. */
export function readWindow(path: string, maxBytes: number, from: 'start' | 'end'): FileWindow {
  const file = openSync(path, 'r')
  try {
    const { size } = fstatSync(file)
    const buffer = Buffer.alloc(Math.min(size, maxBytes))
    const read = readSync(file, buffer, 0, buffer.length, from === 'start' ? 0 : size - buffer.length)
    return { text: buffer.toString('utf8', 0, read), whole: size <= maxBytes }
  } finally {
    closeSync(file)
  }
}

/** The last line that can be read: a run that ended properly closes its file with a line that says how. */
export function lastRecord(text: string): Record<string, unknown> | null {
  for (const line of text.split('\n').reverse()) {
    const record = parseRecord(line)
    if (record) return record
  }
  return null
}

/** A number that came from outside, as a whole one within its limits. */
export function clampCount(value: number, fallback: number, max: number): number {
  return Math.min(max, Math.max(1, Math.trunc(value) || fallback))
}
