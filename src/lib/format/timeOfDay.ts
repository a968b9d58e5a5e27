import { isolated } from '../../i18n/translator.ts'
import { twoDigits } from './twoDigits.ts'

/**
 * Hour and minute as English and Arabic write them, in plain digits: `useNumerals` chooses the digits. By hand, since
 * the browser takes a tenth of a second to prepare its own formatter, just when a conversation opens.
 */
export function formatTimeOfDay(timestamp: number, language: string): string {
  const date = new Date(timestamp)
  const hour = date.getHours()
  const [morning, evening] = language === 'ar' ? ['ص', 'م'] : ['AM', 'PM']
  return `${twoDigits(hour % 12 || 12)}:${twoDigits(date.getMinutes())} ${hour < 12 ? morning : evening}`
}

/** "09:07:31" on a clock of 24 hours; dashes for what is no time. */
export function formatClockTime(time: unknown, withSeconds = true): string {
  if (typeof time !== 'number' || !(time > 0)) return withSeconds ? '--:--:--' : '--:--'
  const date = new Date(time)
  const parts = [date.getHours(), date.getMinutes(), ...(withSeconds ? [date.getSeconds()] : [])]
  return parts.map(twoDigits).join(':')
}

/** "May 3", also by hand. */
export function formatDay(time: number, language: string): string {
  const date = new Date(time)
  const day = date.getDate()
  const month = date.getMonth()
  // The number comes first also where the line runs from left to right.
  return language === 'ar' ? isolated(`${day} ${AR_MONTHS[month]}`) : `${EN_MONTHS[month]} ${day}`
}

const EN_MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
const AR_MONTHS = 'يناير فبراير مارس أبريل مايو يونيو يوليو أغسطس سبتمبر أكتوبر نوفمبر ديسمبر'.split(' ')
