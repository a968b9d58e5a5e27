/*
 * Turns the detail and the time of an audit entry into short display text. A detail that is no
 * record is masked whole, and a time that can't be parsed is shown as it came.
 */
import { isRecord } from '../../shared/base/isRecord.ts'
import { formatClockTime } from './format/timeOfDay.ts'
import { maskSecretsForDisplay } from './maskSecrets.ts'

const VALUE_LENGTH = 40

/** What an entry of the audit trail tells, in one line. */
export const formatAuditDetail = (detail: unknown): string =>
  maskSecretsForDisplay(isRecord(detail) ? Object.entries(detail).map(fieldText).join('  ') : detail)

/**
 * A value that JSON can't write, such as undefined, leaves just `name=`.
 */
const fieldText = ([name, value]: [string, unknown]): string =>
  `${name}=${(typeof value === 'string' ? value : (JSON.stringify(value) ?? '')).slice(0, VALUE_LENGTH)}`

export function formatAuditTime(time: string): string {
  const at = Date.parse(time)
  return Number.isNaN(at) ? time : formatClockTime(at)
}
