/*
 * Hands the preview's text table to the dictionary as an import side effect.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import preview from '../../i18n/tables/preview.json'

addTexts(preview)
