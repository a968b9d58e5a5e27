/*
 * Adds the terminal's texts to the dictionary as a side effect of being imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import terminal from '../../i18n/tables/terminal.json'

addTexts(terminal)
