import { dropOldest } from '../../../services/dropOldest.ts'
import { perSession } from '../../../services/perSession.ts'

/** A note that the agent keeps before its eyes, whatever becomes of the conversation. */
export interface Pin {
  id: string
  label?: string
  text: string
}

const MAX_SESSIONS = 32
const MAX_PINS = 24
const MAX_CHARS = 4_000
const MAX_SHOWN_CHARS = 20_000

/** The pins of each session, the oldest first. */
const pins = perSession<Pin[]>()

export function addPin(sessionId: string, text: string, label = ''): string {
  const kept = listPins(sessionId)
  const id = `pin_${kept.length + 1}_${Math.random().toString(36).slice(2, 8)}`
  const pin = { id, ...(label && { label }), text: text.slice(0, MAX_CHARS) }
  pins.set(sessionId, [...kept, pin].slice(-MAX_PINS))
  dropOldest(pins, MAX_SESSIONS)
  return id
}

export const listPins = (sessionId: string): readonly Pin[] => pins.get(sessionId) ?? []

/** False when the session has no such pin. */
export function removePin(sessionId: string, id: string): boolean {
  const before = listPins(sessionId)
  const left = before.filter((pin) => pin.id !== id)
  if (left.length > 0) pins.set(sessionId, left)
  else pins.delete(sessionId)
  return left.length < before.length
}

export function clearPins(sessionId: string): void {
  pins.delete(sessionId)
}

/** The session's pins as the model reads them, the oldest first as far as they fit; empty when there are none. */
export function renderPins(sessionId: string): string {
  const lines: string[] = []
  let length = 0
  for (const { label, text } of listPins(sessionId)) {
    const line = `[PINNED CONTEXT${label ? ` · ${label}` : ''}] ${text}`
    length += line.length
    if (length > MAX_SHOWN_CHARS) break
    lines.push(line)
  }
  return lines.join('\n\n')
}

/** A system prompt with the session's pins behind it. */
export const withPins = (system: string, sessionId: string): string =>
  [system, renderPins(sessionId)].filter(Boolean).join('\n\n')
