import { mkdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { Push } from '../../../shared/bridge/member.ts'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { AuditEntry, AuditKind } from '../../../shared/security.ts'
import { platform } from '../../platform/index.ts'
import { appendLines } from './appendLines.ts'
import { redactText } from './redact.ts'

const MAX_BYTES = 2 * 1024 * 1024

let failureReported = false

/** Adds an entry to the trail and shows it to the page; null when it could not be written. Never throws. */
export function auditAppend(kind: AuditKind, detail?: unknown): AuditEntry | null {
  const stored = storedDetail(detail)
  const entry = { ts: new Date().toISOString(), kind, ...(stored !== undefined && { detail: stored }) }
  try {
    const path = auditPath()
    mkdirSync(platform().paths.userData(), { recursive: true })
    rotateWhenFull(path)
    appendLines(path, `${JSON.stringify(entry)}\n`)
  } catch (error) {
    // The log writes here too, so this failure cannot go there. What was to be recorded goes on.
    if (!failureReported) process.stderr.write(`[varova] audit: ${messageOf(error)}\n`)
    failureReported = true
    return null
  }
  sendSecurityEvent(PUSHES.onSecurityEvent, entry)
  return entry
}

/** The newest entries first; how many lines the trail holds, and how many of these entries are blocked commands. */
export function readAuditFile(limit: number): { entries: AuditEntry[]; total: number; blocked: number } {
  const lines = auditLines()
  const entries: AuditEntry[] = []
  for (let i = lines.length - 1; i >= 0 && entries.length < limit; i--) {
    const entry = entryIn(lines[i] ?? '')
    if (entry) entries.push(entry)
  }
  const blocked = entries.filter((entry) => entry.kind === 'term_blocked').length
  return { entries, total: lines.length, blocked }
}

export function auditRecent(limit?: unknown): AuditEntry[] {
  const wanted = Math.floor(Number(limit) || 200)
  return readAuditFile(Math.min(Math.max(wanted, 1), 1000)).entries
}

/** Throws when a file stays: nobody may believe that it is gone. */
export function auditClear(): { cleared: number } {
  const path = auditPath()
  const cleared = auditLines().length
  for (const file of [path, olderPath(path)]) rmSync(file, { force: true })
  return { cleared }
}

/** Tells the page what the guards have done. */
export function sendSecurityEvent<Value>(channel: Push<Value>, payload: Value): void {
  platform().send(channel, payload)
}

export const auditPath = (): string => join(platform().paths.userData(), 'audit.jsonl')

const olderPath = (path: string): string => `${path}.1`

function rotateWhenFull(path: string): void {
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) <= MAX_BYTES) return
  try {
    renameSync(path, olderPath(path))
  } catch {
    // The trail grows past its limit rather than losing the entry.
  }
}

/** Without secrets, and short: a long value leaves its beginning and its length. */
function storedDetail(detail: unknown): unknown {
  if (typeof detail === 'string') return redactText(detail).text.slice(0, 300)
  const json = jsonWithoutSecrets(detail)
  if (json === undefined) return undefined
  return json.length <= 600 ? JSON.parse(json) : `${json.slice(0, 120)}… (${json.length}B)`
}

/** Each text by itself: a pattern that ran on over a closing quote would spoil the JSON or miss its secret. */
function jsonWithoutSecrets(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, (_name, member) =>
      typeof member === 'string' ? redactText(member).text : member,
    )
  } catch {
    return undefined
  }
}

function auditLines(): string[] {
  try {
    return readFileSync(auditPath(), 'utf8')
      .split('\n')
      .filter((line) => line.trim())
  } catch {
    return []
  }
}

const entryIn = (line: string) => parseRecord(line) as AuditEntry | null
