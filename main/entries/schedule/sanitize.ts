/*
 * Turns loosely typed values into schedule jobs, with one way in for stored rows and a stricter
 * one for new requests. A stored row loses the optional fields that don't fit and is refused whole
 * only without a usable id, prompt or cron, whereas the trigger of a new job throws a code when it
 * is unusable. Names and modes go through the same fallbacks on both ways.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import type { ScheduleEvent, ScheduleJob, ScheduleTrigger } from '../../../shared/schedule.ts'
import { cronOf } from './due.ts'

const MAX_NAME = 120
const MAX_PATH = 500
const KINDS = ['cron', 'file-watch', 'webhook', 'ci-failure'] as const
const MODES = ['read', 'autoEdit', 'fullAccess'] as const
const STATUSES = ['ok', 'error', 'running'] as const
const NUMBERS = ['lastRun', 'lastFireSlot', 'runCount', 'consecutiveErrors', 'lastDurationMs'] as const
const TEXTS = ['lastMessage', 'sessionId', 'lastError'] as const

export const nameOf = (value: unknown): string => trimmedText(value).slice(0, MAX_NAME) || 'Untitled job'

/**
 * Any value outside the list, a missing one included, becomes 'autoEdit'.
 */
export const modeOf = (value: unknown): ScheduleJob['mode'] =>
  MODES.find((mode) => mode === value) ?? 'autoEdit'

/** A job as it was stored, with whatever is unusable left out; null when it could never run. */
export function sanitizeJob(row: unknown, now: number): ScheduleJob | null {
  if (!isRecord(row)) return null
  const { id, prompt, cron } = row
  // The prompt is trimmed only for this test; the job keeps it as it was stored.
  if (typeof id !== 'string' || id === '' || typeof prompt !== 'string' || !prompt.trim()) return null
  if (typeof cron !== 'string' || !cronOf(cron.trim())) return null
  // An unknown kind leaves the job without a trigger, and due.ts then counts it as a job of the
  // clock.
  const trigger = storedTrigger(row.trigger)
  const lastStatus = STATUSES.find((status) => status === row.lastStatus)
  // Optional fields are spread in only when they fit, so an unusable one is absent, not undefined.
  // A missing enabled counts as on.
  return {
    id,
    name: nameOf(row.name),
    prompt,
    workspace: trimmedText(row.workspace),
    cron: cron.trim(),
    enabled: row.enabled !== false,
    ...(isRecord(row.model) && { model: row.model as unknown as ModelConfig }),
    createdAt: isNumber(row.createdAt) ? row.createdAt : now,
    mode: modeOf(row.mode),
    ...(trigger && { trigger }),
    ...(lastStatus && { lastStatus }),
    ...pick(row, NUMBERS, isNumber),
    ...pick(row, TEXTS, (value) => typeof value === 'string'),
    ...(isRecord(row.lastEvent) && { lastEvent: row.lastEvent as unknown as ScheduleEvent }),
  }
}

/** What a new job waits for. Throws with a code where that is unusable. */
export function normalizeTrigger(given: unknown): ScheduleTrigger | undefined {
  if (given === undefined || given === null) return undefined
  const kind = isRecord(given) ? KINDS.find((one) => one === given.kind) : undefined
  if (!isRecord(given) || !kind) throw new Error('INVALID_TRIGGER')
  if (kind === 'cron' || kind === 'webhook') return { kind }
  const path = trimmedText(given.path).slice(0, MAX_PATH)
  // A watched file needs just some path; a ci-failure needs two parts around one slash.
  if (path === '' || (kind === 'ci-failure' && !isRepository(path))) throw new Error('INVALID_TRIGGER_PATH')
  return { kind, path }
}

function isRepository(path: string): boolean {
  // 'a/b' passes; 'a/../b' has three parts and 'a/..' a forbidden one, so both fail.
  const parts = path.split('/')
  return parts.length === 2 && parts.every((part) => /^\S+$/.test(part) && part !== '.' && part !== '..')
}

function storedTrigger(stored: unknown): ScheduleTrigger | undefined {
  const kind = isRecord(stored) ? KINDS.find((one) => one === stored.kind) : undefined
  // The record test is repeated because the compiler can't conclude it from kind.
  if (!isRecord(stored) || !kind) return undefined
  return { kind, ...(typeof stored.path === 'string' && { path: stored.path.slice(0, MAX_PATH) }) }
}

/**
 * NaN has the type number too, and as a createdAt it would fail every comparison in dueSlot, so
 * the job would never be due.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

const pick = (row: Record<string, unknown>, names: readonly string[], fits: (value: unknown) => boolean) =>
  Object.fromEntries(names.filter((name) => fits(row[name])).map((name) => [name, row[name]]))
