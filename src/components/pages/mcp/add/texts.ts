import type { Bilingual } from '../../../../../shared/run/vocabulary.ts'

export const CATEGORIES: Bilingual = { en: 'Categories', ar: 'الفئات' }
/** Fields of the form. */
export const FIELDS = {
  name: { en: 'Name', ar: 'الاسم' },
  command: { en: 'Command', ar: 'الأمر' },
  args: { en: 'Arguments (space-separated)', ar: 'الوسائط (تفصلها مسافات)' },
} satisfies Record<string, Bilingual>

export const VALUE: Bilingual = { en: 'value', ar: 'القيمة' }
export const RELOAD: Bilingual = { en: 'Load the log again', ar: 'إعادة تحميل السجل' }

/** What stands in for an answer that this build can't give. */
export const UNAVAILABLE = {
  search: {
    en: 'The registry search is unavailable in this build.',
    ar: 'البحث في السجل غير متاح في هذا الإصدار.',
  },
} satisfies Record<string, Bilingual>
