/*
 * Importing this module adds the library's table to the dictionary; it also holds two phrases for
 * the page.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import library from '../../../i18n/tables/library.json'

addTexts(library)

export const DESCRIPTION = {
  en: 'Every image, document and file VAVEDI has produced, across sessions.',
  ar: 'كل صورة ومستند وملف أنتجه VAVEDI، عبر كل الجلسات.',
}

export const EVERY_KIND = { en: 'All', ar: 'الكل' }
