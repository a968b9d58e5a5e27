/*
 * Registers the palette and settings tables with the dictionary when imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import palette from '../../i18n/tables/palette.json'
import settings from '../../i18n/tables/settings.json'

addTexts(palette, settings)
