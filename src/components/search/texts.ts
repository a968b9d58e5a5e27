/*
 * Adds the search and workspace text tables to the dictionary, as a side effect of being imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import search from '../../i18n/tables/search.json'
import workspace from '../../i18n/tables/workspace.json'

addTexts(search, workspace)
