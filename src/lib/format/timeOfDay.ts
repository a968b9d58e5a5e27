/**
 * Hour and minute as English and Arabic write them, in plain digits: `useNumerals` chooses the digits. By hand, since
 * the browser takes a tenth of a second to prepare its own formatter, just when a conversation opens.
 */
export function formatTimeOfDay(timestamp: number, language: string): string {
  const date = new Date(timestamp)
  const hour = date.getHours()
  const [morning, evening] = language === 'ar' ? ['ص', 'م'] : ['AM', 'PM']
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `${twoDigits(hour % 12 || 12)}:${twoDigits(date.getMinutes())} ${hour < 12 ? morning : evening}`
}
