import { appendFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { logOnce } from '../log/logOnce.ts'
import { redactText } from '../log/redact.ts'

const MAX_BYTES = 5_000_000
const KEPT_CHARS = 2_500_000
/** A line that never ends is written in pieces. */
const MAX_LINE = 100_000
const OWNER_ONLY = { mode: 0o600 }

/** The output of a process on disk: for its user alone, and without secrets. What cannot be written is left out. */
export class LogFile {
  private line = ''
  private waiting = ''
  private bytes = 0
  private writing: Promise<void> | null = null

  constructor(readonly path: string) {}

  add(text: string): void {
    const all = this.line + text
    // A secret that is still being printed is not to be known by its first half.
    const end = all.length > MAX_LINE ? all.length : all.lastIndexOf('\n') + 1
    this.line = all.slice(end)
    this.write(all.slice(0, end))
  }

  /** Resolves when all of it has been written. */
  async end(): Promise<void> {
    this.write(this.line)
    this.line = ''
    await this.writing
  }

  private write(text: string): void {
    if (!text) return
    this.waiting += text
    this.writing ??= this.writeWaiting()
  }

  private async writeWaiting(): Promise<void> {
    try {
      await mkdir(dirname(this.path), { recursive: true })
      while (this.waiting) {
        const text = redactText(this.waiting).text
        this.waiting = ''
        await appendFile(this.path, text, OWNER_ONLY)
        this.bytes += Buffer.byteLength(text)
        if (this.bytes > MAX_BYTES) await this.keepLastHalf()
      }
    } catch (error) {
      this.waiting = ''
      logOnce('warn', 'processes', `output is not kept on disk: ${messageOf(error)}`)
    } finally {
      this.writing = null
    }
  }

  private async keepLastHalf(): Promise<void> {
    const kept = (await readFile(this.path, 'utf8')).slice(-KEPT_CHARS)
    await writeFile(this.path, kept)
    this.bytes = Buffer.byteLength(kept)
  }
}
