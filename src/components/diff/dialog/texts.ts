/*
 * Adds the dialog's texts to the dictionary as it is imported.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import diff from '../../../i18n/tables/diff.json'

addTexts(diff)
