/*
 * Adds the skills table to the dictionary as soon as the module is loaded, so a bare import is
 * enough to have it. The exported pairs hold further texts in English and Arabic, which components
 * resolve through useText.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import skills from '../../../i18n/tables/skills.json'

addTexts(skills)

export const EYEBROW = { en: '04 / SKILLS', ar: '٠٤ / المهارات' }

export const LADDER = {
  name: { en: 'Skill confidence ladder', ar: 'سلم ثقة المهارات' },
  plate: { en: 'PLATE 04 / CONFIDENCE LADDER', ar: 'اللوحة ٠٤ / سلم الثقة' },
  caption: { en: 'real values from learned patterns', ar: 'قيم حقيقية من الأنماط المتعلَّمة' },
  empty: { en: 'no confidence values recorded yet', ar: 'لا توجد قيم ثقة مسجَّلة بعد' },
}

export const DESCRIPTION = { en: 'Description', ar: 'الوصف' }
export const INSTRUCTIONS = { en: 'Instructions', ar: 'التعليمات' }
export const SCOPE = { en: 'Where the skill is kept', ar: 'مكان حفظ المهارة' }
export const CLOSE = { en: 'close', ar: 'إغلاق' }
export const INSTALL_FAILED = { en: 'Install failed', ar: 'فشل التثبيت' }
/**
 * Library throws this as an error, so it appears where a failed load is shown.
 */
export const UNREADABLE = {
  en: 'The skills could not be read: the answer is no list.',
  ar: 'تعذّرت قراءة المهارات: الردّ ليس قائمة.',
}
