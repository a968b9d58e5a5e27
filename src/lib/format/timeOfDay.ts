// A formatter costs more than a hundred uses of it.
const formats = new Map<string, Intl.DateTimeFormat>()

/** Hour and minute as the language writes them, in plain digits: `useNumerals` chooses the digits. */
export function formatTimeOfDay(timestamp: number, language: string): string {
  const format =
    formats.get(language) ??
    new Intl.DateTimeFormat(language === 'ar' ? 'ar-u-nu-latn' : language, {
      hour: '2-digit',
      minute: '2-digit',
    })
  formats.set(language, format)
  return format.format(timestamp)
}
