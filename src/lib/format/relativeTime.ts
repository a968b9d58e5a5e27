import { counted } from '../../../shared/base/counted.ts'

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

interface Age {
  /** Below 1 for what is less than a minute old. */
  count: number
  unit: 'm' | 'h' | 'd'
}

/** How long ago something was, in the largest unit that fits. */
export function ageOf(time: number, now = Date.now()): Age {
  const seconds = (now - time) / 1000
  const [unit, length] =
    seconds < HOUR ? (['m', MINUTE] as const) : seconds < DAY ? (['h', HOUR] as const) : (['d', DAY] as const)
  return { count: Math.floor(seconds / length), unit }
}

/** "5m ago" and its like; a date after 30 days. */
export function sessionTimeAgo(time: number, language: string, now?: number): string {
  const isArabic = language === 'ar'
  const { count, unit } = ageOf(time, now)
  if (count < 1) return isArabic ? 'الآن' : 'just now'
  if (unit === 'd' && count >= 30) return new Date(time).toLocaleDateString(isArabic ? 'ar' : 'en')
  return isArabic ? `قبل ${counted(ARABIC[unit], count)}` : `${count}${unit} ago`
}

const ARABIC = {
  m: 'دقيقة|دقيقتين|# دقائق|# دقيقة|# دقيقة',
  h: 'ساعة|ساعتين|# ساعات|# ساعة|# ساعة',
  d: 'يوم|يومين|# أيام|# يوماً|# يوم',
}

/** "5m ago" in a row that has little room; a date after a week. */
export function shortTimeAgo(time: number, language: string, now?: number): string {
  const isArabic = language === 'ar'
  const { count, unit } = ageOf(time, now)
  if (count < 1) return isArabic ? 'الآن' : 'now'
  if (unit === 'd' && count >= 7) return new Date(time).toLocaleDateString(isArabic ? 'ar' : 'en')
  return isArabic ? `قبل ${count}${ARABIC_LETTERS[unit]}` : `${count}${unit} ago`
}

const ARABIC_LETTERS = { m: 'د', h: 'س', d: 'ي' }
