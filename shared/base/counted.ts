const ARABIC = new Intl.PluralRules('ar')
const ARABIC_FORMS = ['one', 'two', 'few', 'many']

/**
 * The phrase that fits a number, which stands in it as `#`. English has two: "# file|# files". Arabic has five: for one,
 * for two, up to ten, up to ninety-nine, and beyond: "ملف واحد|ملفان|# ملفات|# ملفاً|# ملف". `shown` is the number in
 * the digits of its reader.
 */
export function counted(phrases: string, count: number, shown = String(count)): string {
  const forms = phrases.split('|')
  const at = forms.length > 2 ? ARABIC_FORMS.indexOf(ARABIC.select(count)) : count === 1 ? 0 : 1
  return (forms.at(at) ?? '').replace('#', shown)
}
