/*
 * Adds both tables of settings texts to the dictionary when imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import settings from '../../i18n/tables/settings.json'
import pages from '../../i18n/tables/settingsPages.json'

addTexts(settings, pages)
