/*
 * Adds the workspace texts to the dictionary as soon as it is imported.
 */
import { addTexts } from '../../../../i18n/dictionary.ts'
import workspace from '../../../../i18n/tables/workspace.json'

addTexts(workspace)
