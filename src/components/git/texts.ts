/*
 * Adds the wording of three tables to the dictionary when imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import diff from '../../i18n/tables/diff.json'
import git from '../../i18n/tables/git.json'
import workspace from '../../i18n/tables/workspace.json'

addTexts(git, diff, workspace)
