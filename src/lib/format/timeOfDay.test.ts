/*
 * Holds the handmade time to what Intl writes, in English and Arabic, around midnight, morning,
 * noon and evening.
 */
import { expect, test } from 'vitest'
import { formatTimeOfDay } from './timeOfDay.ts'

test.each([0, 9, 12, 23])('%i o’clock reads as the browser would write it', (hour) => {
  const at = new Date(2026, 0, 1, hour, 5).getTime()
  for (const [language, locale] of [
    ['en', 'en'],
    ['ar', 'ar-u-nu-latn'],
  ] as const) {
    const format = new Intl.DateTimeFormat(locale, { hour: '2-digit', minute: '2-digit' })
    // Intl may put a narrow no-break space before AM or PM, where formatTimeOfDay has a plain one.
    expect(formatTimeOfDay(at, language)).toBe(format.format(at).replace(/\s/g, ' '))
  }
})
