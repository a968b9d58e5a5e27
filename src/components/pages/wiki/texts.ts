/*
 * Registers the wiki's table on import, and holds the texts that components pick by language
 * themselves.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import wiki from '../../../i18n/tables/wiki.json'
import { isolated } from '../../../i18n/translator.ts'

addTexts(wiki)

export const DESCRIPTION = {
  en: 'An architecture guide to this workspace, written from your real files and kept outside the repo.',
  ar: 'دليل لبنية مساحة العمل هذه، مكتوب من ملفاتك الحقيقية ومحفوظ خارج المستودع.',
}

/**
 * Appended directly to the reason when a failure mentions an API key, so the leading space and
 * dash belong to the text.
 */
export const STILL_READABLE = {
  en: " — your repo's Markdown docs are still readable below in the meantime.",
  // It follows the reason, which may be in English.
  ar: isolated(' — مستندات Markdown في مستودعك تبقى مقروءة أدناه في هذه الأثناء.'),
}

/**
 * Written after a number, in the reader's header and in the notice of a finished wiki.
 */
export const PAGES = { en: 'pages', ar: 'صفحة' }

/**
 * The label opens the visible caption, while the drawing's text is passed as the figure's label.
 */
export const SPREAD = {
  label: { en: 'INDEX / PAGE SPREAD', ar: 'فهرس / صفحة مفتوحة' },
  drawing: { en: 'Indexed page spread with aligned ruled lines', ar: 'فهرس وصفحة مفتوحة بسطور متحاذية' },
  page: { en: 'PAGE', ar: 'صفحة' },
  hint: {
    en: 'catalogue left · open page right · stored outside the repo',
    ar: 'الفهرس يساراً · الصفحة المفتوحة يميناً · محفوظ خارج المستودع',
  },
}
