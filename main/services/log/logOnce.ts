import { type LogLevel, logLine } from './log.ts'

const logged = new Set<string>()

/** A line for what is tried again and again: written only the first time in the life of the program. */
export function logOnce(level: LogLevel, tag: string, message: string): void {
  const key = `${tag} ${message}`
  if (logged.has(key)) return
  logged.add(key)
  logLine(level, tag, message)
}
