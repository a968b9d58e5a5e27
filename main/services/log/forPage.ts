import type { Reply } from '../../../shared/bridge/member.ts'
import type { LogExport } from '../../../shared/bridge/settings.ts'
import { platform } from '../../platform/index.ts'
import { getLogExport, logLine, logsDirPath } from './log.ts'
import { textOf } from './redact.ts'

/** Shows the log folder in the desktop's file manager. */
export async function openLogsFolder(): Promise<Reply<{ path: string }>> {
  const path = logsDirPath()
  if (!path) return { ok: false, error: 'LOG_NOT_INITIALIZED' }
  const opened = await platform().openPath(path)
  return opened.ok ? { ok: true, path } : opened
}

/** The page names how much it wants; a budget that is no number gives the usual one. */
export function exportLogForPage(maxBytes?: unknown): LogExport {
  if (typeof maxBytes !== 'number' || !Number.isFinite(maxBytes)) return getLogExport()
  return getLogExport(Math.min(Math.max(Math.floor(maxBytes), 1024), 1024 * 1024))
}

/** A line of the page, such as the report of a screen that crashed. Its levels are numbers. */
export function logFromPage(level: unknown, message: unknown): true {
  const rank = Number(level)
  const name = rank >= 3 ? 'error' : rank === 2 ? 'warn' : 'info'
  logLine(name, 'renderer', textOf(message).slice(0, 4000))
  return true
}
