/*
 * Adds the texts of both project dialogs to the dictionary on import.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import clone from '../../i18n/tables/clone.json'
import newProject from '../../i18n/tables/newProject.json'

addTexts(newProject, clone)
