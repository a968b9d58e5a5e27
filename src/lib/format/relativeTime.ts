const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** "5m ago" and its like; a date after 30 days. */
export function sessionTimeAgo(time: number, language: string, now = Date.now()): string {
  const isArabic = language === 'ar'
  const seconds = Math.floor((now - time) / 1000)
  if (seconds < MINUTE) return isArabic ? 'الآن' : 'just now'
  if (seconds >= 30 * DAY) return new Date(time).toLocaleDateString(isArabic ? 'ar' : 'en')
  const [length, en, ar] =
    seconds < HOUR ? [MINUTE, 'm', 'دقيقة'] : seconds < DAY ? [HOUR, 'h', 'ساعة'] : [DAY, 'd', 'يوم']
  const count = Math.floor(seconds / length)
  return isArabic ? `قبل ${count} ${ar}` : `${count}${en} ago`
}
