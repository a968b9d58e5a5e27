/*
 * Registers the subagent texts on import, so components import it before they translate.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import subagents from '../../i18n/tables/subagents.json'

addTexts(subagents)

export const NO_MATCH = { en: 'No subagent has this outcome.', ar: 'لا وكيل فرعي بهذه النتيجة.' }

export const NOT_CLEARED = { en: 'Could not clear the history', ar: 'تعذّر مسح السجل' }
