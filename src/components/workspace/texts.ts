/*
 * Adds the texts of four tables to the dictionary as soon as it is imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import git from '../../i18n/tables/git.json'
import schedule from '../../i18n/tables/schedule.json'
import search from '../../i18n/tables/search.json'
import workspace from '../../i18n/tables/workspace.json'

addTexts(workspace, search, git, schedule)
