import { counted } from '../../../shared/base/counted.ts'

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** "5m ago" and its like; a date after 30 days. */
export function sessionTimeAgo(time: number, language: string, now = Date.now()): string {
  const isArabic = language === 'ar'
  const seconds = Math.floor((now - time) / 1000)
  if (seconds < MINUTE) return isArabic ? 'الآن' : 'just now'
  if (seconds >= 30 * DAY) return new Date(time).toLocaleDateString(isArabic ? 'ar' : 'en')
  const [length, en, ar] = seconds < HOUR ? MINUTES : seconds < DAY ? HOURS : DAYS
  const count = Math.floor(seconds / length)
  return isArabic ? `قبل ${counted(ar, count)}` : `${count}${en} ago`
}

const MINUTES = [MINUTE, 'm', 'دقيقة|دقيقتين|# دقائق|# دقيقة|# دقيقة'] as const
const HOURS = [HOUR, 'h', 'ساعة|ساعتين|# ساعات|# ساعة|# ساعة'] as const
const DAYS = [DAY, 'd', 'يوم|يومين|# أيام|# يوماً|# يوم'] as const

/** "5m ago" in a row that has little room; a date after a week. */
export function shortTimeAgo(time: number, language: string, now = Date.now()): string {
  const isArabic = language === 'ar'
  const seconds = (now - time) / 1000
  if (seconds < MINUTE) return isArabic ? 'الآن' : 'now'
  if (seconds >= 7 * DAY) return new Date(time).toLocaleDateString(isArabic ? 'ar' : 'en')
  const [length, en, ar] =
    seconds < HOUR ? [MINUTE, 'm', 'د'] : seconds < DAY ? [HOUR, 'h', 'س'] : [DAY, 'd', 'ي']
  const count = Math.floor(seconds / length)
  return isArabic ? `قبل ${count}${ar}` : `${count}${en} ago`
}
