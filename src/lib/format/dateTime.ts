/** "3 May 2026, 14:05"; a dash for what is no time. In plain digits: `useNumerals` chooses the digits. */
export function formatDateTime(time: string | number | undefined, language: string): string {
  const at = typeof time === 'string' ? Date.parse(time) : (time ?? 0)
  if (!(at > 0)) return '—'
  const locale = language === 'ar' ? 'ar-u-nu-latn' : 'en-GB'
  return new Date(at).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
}
