import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { ListedModel } from '../../../../shared/models/info.ts'
import { positiveNumber, uniqueRows } from './fields.ts'
import { isUsable } from './usable.ts'

/** The models that a provider's list offers for work, in its order; a body that holds no list has none. */
export function parseModels(body: unknown): ListedModel[] {
  const { data, models } = isRecord(body) ? body : {}
  return uniqueRows([body, data, models].find(Array.isArray) ?? [], rowOf)
}

function rowOf(element: Record<string, unknown>): ListedModel | null {
  // Google writes ids as paths in its lists and takes them bare.
  const id = (textOf(element.id) || textOf(element.name) || textOf(element.model)).replace(/^models\//, '')
  const end = secondsOf(element.shutdown_date)
  if (!id || (end && end * 1000 < Date.now()) || !isUsable(id, element)) return null
  const label = textOf(element.display_name) || textOf(element.displayName)
  const created = secondsOf(element.created) ?? secondsOf(element.created_at)
  const context = [element.context_length, element.context_window, element.input_token_limit]
    .map(positiveNumber)
    .find((tokens) => tokens !== null)
  return {
    id,
    ...(label && label !== id && { label }),
    ...(context && { context: Math.floor(context) }),
    ...(created && { created }),
  }
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : ''
}

/** A time as seconds since 1970, given so or as the text of a date. */
function secondsOf(value: unknown): number | null {
  const seconds = positiveNumber(value) ?? (typeof value === 'string' ? Date.parse(value) / 1000 : Number.NaN)
  return Number.isFinite(seconds) ? Math.floor(seconds) : null
}

/** Newest first; rows without a time come last, and a list without any keeps its order. */
export function sortNewestFirst(rows: readonly ListedModel[]): ListedModel[] {
  return rows.toSorted((a, b) => (b.created ?? 0) - (a.created ?? 0))
}
