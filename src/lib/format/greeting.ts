/*
 * Picks a greeting in both languages by the hour. The list must run from the latest hour down: 14
 * fails 18 and takes 12.
 */
import type { Bilingual } from '../../i18n/dictionary.ts'

/** Each holds from its hour on. */
const GREETINGS: [hour: number, text: Bilingual][] = [
  [18, { en: 'Good evening', ar: 'مساء الخير' }],
  [12, { en: 'Good afternoon', ar: 'نهارك سعيد' }],
  [5, { en: 'Good morning', ar: 'صباح الخير' }],
]
/**
 * For hours before 5, which fit no entry.
 */
const NIGHT: Bilingual = { en: 'Working late', ar: 'ليلة موفقة' }

export const greetingAt = (hour: number): Bilingual => GREETINGS.find(([from]) => hour >= from)?.[1] ?? NIGHT
