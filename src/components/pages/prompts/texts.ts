/*
 * Importing this module adds the table of prompt texts to the dictionary; the constants are texts
 * in both languages that are picked by useText, not looked up by key.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import prompts from '../../../i18n/tables/prompts.json'

addTexts(prompts)

export const NAME_EXAMPLE = { en: 'e.g. Strict code review', ar: 'مثال: مراجعة كود صارمة' }
export const TEXT_EXAMPLE = {
  en: 'Write the reusable prompt here…',
  ar: 'اكتب التوجيه القابل لإعادة الاستخدام هنا…',
}
export const UNDO = { en: 'Undo', ar: 'تراجع' }
export const UNREADABLE = {
  en: 'The saved prompts could not be read: the answer is no list.',
  ar: 'تعذّرت قراءة التوجيهات المحفوظة: الردّ ليس قائمة.',
}
