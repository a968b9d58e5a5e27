import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { TerminalGuardMode } from '../../../shared/security.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { auditAppend, sendSecurityEvent } from '../log/audit.ts'
import { redactText } from '../log/redact.ts'
import { getSettings } from '../settings/store.ts'
import { classifyCommand } from './risk.ts'

const RELEASE_MS = 10 * 60_000

/** The texts that the user has released, each for one run, and until when. */
const released = new Map<string, number>()

/** How the user wants to be guarded from what they type or paste themselves. */
export const guardMode = (): TerminalGuardMode => readField(fields.terminalGuard, getSettings())

/**
 * Judges what was typed into a terminal, before a shell sees it. One dangerous line holds up the whole text. Returns
 * null when it may run, else the reasons.
 */
export function guardInteractive(terminalId: string, typed: string): string[] | null {
  const mode = guardMode()
  if (mode === 'off' || !typed.trim()) return null
  const { level, reasons } = classifyCommand(typed)
  if (level === 'safe') return null

  const cmd = redactText(typed).text.slice(0, 200)
  if (level === 'warn' || mode === 'warn-only') {
    sendSecurityEvent(PUSHES.onTermWarn, { terminalId, cmd, reasons })
    return null
  }
  if (takeRelease(typed)) {
    auditAppend('term_allow', { cmd, terminalId })
    return null
  }
  auditAppend('term_blocked', { cmd, terminalId, reasons })
  sendSecurityEvent(PUSHES.onTermBlocked, { terminalId, cmd, reasons })
  return reasons
}

/** Lets exactly this text through once, within ten minutes. */
export function armAllowOnce(typed: string): { ok: boolean; armed: boolean; error?: string } {
  const text = typed.trim()
  if (!text) return { ok: false, armed: false, error: 'CMD_REQUIRED' }
  released.set(text, Date.now() + RELEASE_MS)
  return { ok: true, armed: guardMode() === 'on' }
}

function takeRelease(typed: string): boolean {
  const now = Date.now()
  for (const [text, until] of released) if (until <= now) released.delete(text)
  return released.delete(typed.trim())
}
