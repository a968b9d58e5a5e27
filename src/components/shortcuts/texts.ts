/*
 * Importing this adds the shortcut texts to the dictionary.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import shortcuts from '../../i18n/tables/shortcuts.json'

addTexts(shortcuts)
