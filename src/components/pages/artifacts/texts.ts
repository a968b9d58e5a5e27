/*
 * Importing this module adds the artifacts table to the dictionary as a side effect, and it also
 * exports the eyebrow in English and Arabic.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import artifacts from '../../../i18n/tables/artifacts.json'

addTexts(artifacts)

export const EYEBROW = { en: '09 / PROOF', ar: '٠٩ / الإثبات' }
