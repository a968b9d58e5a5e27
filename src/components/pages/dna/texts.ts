/*
 * Registers the dictionary tables of the page when it is loaded, and holds further texts as pairs
 * of English and Arabic. The pairs are handed to the function from useText, while the registered
 * tables serve lookups by key, so a component that uses such keys depends on this import having
 * run.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import dna from '../../../i18n/tables/dna.json'
import playbook from '../../../i18n/tables/playbook.json'
import skills from '../../../i18n/tables/skills.json'

// Those of the skills are for the banner that both pages have.
addTexts(dna, playbook, skills)

export const HEAD = {
  eyebrow: { en: '03 / DNA', ar: '٠٣ / ذاكرة التعلّم' },
  title: { en: 'Your VAVEDI DNA', ar: 'ما يعرفه zurar عنك' },
  description: {
    en: 'A local profile of how you work. Stored on this device only.',
    ar: 'ملف محلي عن أسلوب عملك، محفوظ على هذا الجهاز فقط.',
  },
}

export const SHEET = {
  caption: { en: 'PLATE 03 / IDENTITY SHEET', ar: 'اللوحة ٠٣ / بطاقة الهوية' },
  unnamed: { en: 'Unnamed profile', ar: 'ملف بلا اسم' },
  noRole: { en: 'No role recorded', ar: 'لا دور مسجَّل' },
  expertise: { en: 'expertise', ar: 'الخبرات' },
  sessions: { en: 'sessions', ar: 'الجلسات' },
  patterns: { en: 'patterns', ar: 'الأنماط' },
  nothing: { en: 'nothing yet', ar: 'لا شيء بعد' },
}

export const FROM_FOLDER = {
  en: 'Brought by this folder, not learned from you',
  ar: 'جاء مع هذا المجلد، ولم يُتعلَّم منك',
}
/**
 * Serves as the label of the whole timeline figure.
 */
export const EVOLUTION = {
  en: 'Living playbook evolution timeline',
  ar: 'الخط الزمني لتطور الدليل الحيّ',
}
/**
 * Thrown as an error by readOwn when the answer fails the shape check of asModel.
 */
export const UNREADABLE = {
  en: 'The profile could not be read: the answer is in no known form.',
  ar: 'تعذّرت قراءة الملف الشخصي: صيغة الردّ غير معروفة.',
}
