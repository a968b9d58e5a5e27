import { counted } from '../../shared/base/counted.ts'
import { type Bilingual, uiStrings } from './dictionary.ts'

type TextParams = Readonly<Record<string, string | number>>

/**
 * A text by its key. The fallback shows only where the dictionary has no such key. `{name}` is filled from the
 * parameters, and `{name:# file|# files}` with the phrase that fits the number.
 */
export type Translate = (key: string, fallback?: string | null, params?: TextParams) => string

/** Texts that a screen puts together while it runs: here the caller's own text beats the dictionary's. */
const CALLER_TEXT_KEYS: ReadonlySet<string> = new Set([
  'mv.compaction',
  'mv.findings.count',
  'mv.unit.lines',
  'sb.led.state',
  'set.updates.feed.hint.v1131',
])

export function makeTranslator(language: string): Translate {
  return (key, fallback, params = {}) => {
    const own = fallback ?? null
    const entry = own !== null && CALLER_TEXT_KEYS.has(key) ? undefined : uiStrings.get(key)
    return fill(entry ? pickLang(language, entry) || entry.en : (own ?? key), params)
  }
}

/** For store actions, which take their translator when they start and keep its language to the end. */
export const translatorFor = (isArabic: boolean): Translate => makeTranslator(isArabic ? 'ar' : 'en')

/** For texts that stand beside the code that shows them instead of in the dictionary. */
export const pickLang = (language: string, texts: Bilingual): string =>
  language === 'ar' ? texts.ar : texts.en

/** A command or path keeps its order inside an Arabic sentence, slashes and brackets included. */
export const isolated = (text: string): string => `\u2068${text}\u2069`

export const toArabicIndicDigits = (value: unknown): string =>
  String(value).replace(/[0-9]/g, (digit) => String.fromCharCode(0x660 + Number(digit)))

export const toWesternDigits = (value: unknown): string =>
  String(value).replace(/[\u0660-\u0669]/g, (digit) => String(digit.charCodeAt(0) - 0x660))

function fill(text: string, params: TextParams): string {
  return Object.entries(params).reduce(
    // Replaced by a function: in a plain replacement text "$&" and "$$" would not arrive as they are.
    (filled, [name, value]) => filled.replaceAll(`{${name}}`, () => String(value)),
    text.replace(/\{(\w+):([^{}]+)\}/g, (whole, name, phrases) =>
      name in params ? counted(phrases, numberOf(params[name]), String(params[name])) : whole,
    ),
  )
}

const numberOf = (value: unknown): number => Number(toWesternDigits(value))
