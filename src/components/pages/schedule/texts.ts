/*
 * Registers the schedule and workspace texts on import, and holds one bilingual label.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import schedule from '../../../i18n/tables/schedule.json'
import workspace from '../../../i18n/tables/workspace.json'

addTexts(schedule, workspace)

export const SAVE_CHANGES = { en: 'Save changes', ar: 'حفظ التغييرات' }
