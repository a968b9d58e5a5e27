export type PromptLanguage = 'en' | 'ar'

/** An English text and the same in Arabic. Some lines have the English alone. */
export type Bilingual = readonly [en: string, ar?: string]

/** The model reads the English in every language; for an Arabic user the Arabic follows it. */
export const bi = ([en, ar]: Bilingual, language: PromptLanguage): string =>
  language === 'ar' && ar !== undefined ? `${en} — ${ar}` : en

/** A section under its heading. A version in the heading, such as "(v7)", is left out where the Arabic follows. */
export function biSection(
  [en, ar]: readonly [en: string, ar: string],
  lines: readonly Bilingual[],
  language: PromptLanguage,
): string {
  const heading = language === 'ar' ? `${en.replace(/ \(v[\d.]+\)$/, '')} | ${ar}` : en
  return [heading, ...lines.map((line) => bi(line, language))].join('\n')
}
