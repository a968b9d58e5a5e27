import { createHash } from 'node:crypto'
import { resolve } from 'node:path'
import { dropOldest } from '../../../services/dropOldest.ts'
import { perSession } from '../../../services/perSession.ts'

const MAX_GUARDS = 64

/**
 * What the agent knows of the files it wants to change: a file that it has not read in this run, or that changed
 * since, is not edited.
 */
class FileEditGuard {
  /** Digest of the text that was last read or written, by absolute path. */
  private readonly reads = new Map<string, string>()
  private readonly authored = new Set<string>()

  /** Takes the whole text, however much of it was shown. */
  recordRead(path: string, text: string): void {
    this.reads.set(resolve(path), hashOf(text))
  }

  recordWrite(path: string, text: string): void {
    this.recordRead(path, text)
    this.authored.add(resolve(path))
  }

  hasRead(path: string): boolean {
    return this.reads.has(resolve(path))
  }

  /** Throws a text for the model when the file may not be edited. Its own files the agent may always edit. */
  assertEditable(path: string, currentText: string): void {
    const file = resolve(path)
    if (this.authored.has(file)) return
    const read = this.reads.get(file)
    if (read === undefined)
      throw new Error(
        `READ_BEFORE_EDIT: refusing to edit ${file} — it was never read in this session. Call read_file on "${file}" first (harness-enforced), then retry the edit with text taken from that read.`,
      )
    if (read !== hashOf(currentText)) throw new Error(staleRead(file))
  }
}

export function staleRead(file: string): string {
  return `STALE_READ: ${file} changed on disk (or was edited by another process) since your last read. Call read_file on "${file}" again to refresh, then retry the edit against the CURRENT content.`
}

const hashOf = (text: string): string => createHash('sha1').update(text).digest('hex')

const guards = perSession<FileEditGuard>()

/** The guard of a session's current run. Subagents share it. */
export function getGuard(sessionId: string): FileEditGuard {
  const known = guards.get(sessionId)
  if (known) return known
  const guard = new FileEditGuard()
  guards.set(sessionId, guard)
  dropOldest(guards, MAX_GUARDS)
  return guard
}

/** Called at the end of every run, however it ended: the next one has to read again. */
export function clearGuard(sessionId: string): void {
  guards.delete(sessionId)
}
