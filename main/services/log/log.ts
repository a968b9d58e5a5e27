import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { oneLine } from '../../../shared/base/text.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import type { LogExport } from '../../../shared/bridge/settings.ts'
import { appendLines } from './appendLines.ts'
import { auditAppend } from './audit.ts'
import { redactText } from './redact.ts'

const LEVELS = ['debug', 'info', 'warn', 'error'] as const
export type LogLevel = (typeof LEVELS)[number]

const MAX_FILE_BYTES = 512 * 1024
/** `main.log` and its older files, `main.log.1` the most recent of them. */
const MAX_FILES = 4
const EXPORT_BYTES = 256 * 1024

let folder: string | null = null
let minimum: LogLevel = 'info'
let redactions = 0
let failureReported = false

/** Opens the log in the user-data folder. Without it, lines reach the standard output only. */
export function initLog(userDataFolder: string): void {
  holdErrors(process.stdout)
  holdErrors(process.stderr)
  folder = null
  const logs = join(userDataFolder, 'logs')
  try {
    mkdirSync(logs, { recursive: true })
    folder = logs
  } catch (error) {
    reportFailure('init', error)
  }
}

/** Writes one line: without secrets, and on disk when this returns. Never throws. */
export function logLine(level: LogLevel, tag: string, message: unknown): void {
  if (LEVELS.indexOf(level) < LEVELS.indexOf(minimum)) return
  const time = new Date().toISOString()
  const cleanTag = redactText(tag)
  const cleanMessage = redactText(message)
  const hits = cleanTag.hits + cleanMessage.hits
  if (hits > 0) {
    redactions += hits
    auditAppend('secret_redacted', { count: hits, tag: cleanTag.text })
  }
  const line = `[${time}] [${level.toUpperCase()}] [${oneLine(cleanTag.text, 80)}] ${oneLine(cleanMessage.text, 2000)}\n`
  print(process.stdout, line)
  append(line)
}

/** Takes the setting as it is stored: anything but a level's name changes nothing. */
export function setLogLevel(value: unknown): void {
  minimum = LEVELS.find((level) => level === value) ?? minimum
}

export const logPath = (): string | null => folder && join(folder, 'main.log')

export const logsDirPath = (): string | null => folder

/** How many secrets the log has replaced since the program started. */
export const sessionRedactions = (): number => redactions

export function clearLog(): Reply<{ path: string }> {
  const path = logPath()
  if (!path) return { ok: false, error: 'LOG_NOT_INITIALIZED' }
  try {
    for (let age = MAX_FILES - 1; age > 0; age--) rmSync(`${path}.${age}`, { force: true })
    writeFileSync(path, '', { mode: 0o600 })
    return { ok: true, path }
  } catch (error) {
    return { ok: false, error: reasonOf(error) }
  }
}

/** The end of the log, from its first whole line within the budget, for the user to hand on. */
export function getLogExport(maxBytes = EXPORT_BYTES): LogExport {
  const path = logPath()
  return { path, content: path && tail(path, maxBytes), sanitized: true, sessionRedactions: redactions }
}

function tail(path: string, maxBytes: number): string | null {
  if (!existsSync(path)) return null
  try {
    const { size } = statSync(path)
    const start = Math.max(0, size - maxBytes)
    const bytes = Buffer.alloc(size - start)
    const file = openSync(path, 'r')
    try {
      readSync(file, bytes, 0, bytes.length, start)
    } finally {
      closeSync(file)
    }
    const text = bytes.toString('utf8')
    const whole = start === 0 ? text : text.slice(text.indexOf('\n') + 1 || text.length)
    // Once more: the file may hold lines from before a pattern was known.
    return redactText(whole).text
  } catch (error) {
    reportFailure('export', error)
    return null
  }
}

function append(line: string): void {
  const path = logPath()
  if (!folder || !path) return
  try {
    mkdirSync(folder, { recursive: true })
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
    if (size > 0 && size + Buffer.byteLength(line) > MAX_FILE_BYTES) rotate(path)
    appendLines(path, line)
  } catch (error) {
    reportFailure('append', error)
  }
}

function rotate(path: string): void {
  for (let age = MAX_FILES - 1; age > 0; age--) {
    const source = age === 1 ? path : `${path}.${age - 1}`
    try {
      if (existsSync(source)) renameSync(source, `${path}.${age}`)
    } catch (error) {
      reportFailure('rotate', error)
    }
  }
}

/** Once in the life of the program: a full disk would otherwise fill the terminal too. */
function reportFailure(place: 'init' | 'append' | 'rotate' | 'export', error: unknown): void {
  if (failureReported) return
  failureReported = true
  print(process.stderr, `[varova][logService] ${place}: ${reasonOf(error)}\n`)
}

const reasonOf = (error: unknown): string => messageOf(error).slice(0, 240)

function print(stream: NodeJS.WriteStream, text: string): void {
  holdErrors(stream)
  try {
    stream.write(text)
  } catch {
    // Nobody listens there any more; the file still gets its line.
  }
}

/** A closed terminal reports its error later, as an event that would end the program or log itself forever. */
function holdErrors(stream: NodeJS.WriteStream): void {
  if (stream.listenerCount('error') === 0) stream.on('error', () => {})
}
