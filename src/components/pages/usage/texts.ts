/*
 * Registers the usage and session texts on import, and words an unknown price.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import sessions from '../../../i18n/tables/sessions.json'
import usage from '../../../i18n/tables/usage.json'

addTexts(usage, sessions)

export const UNKNOWN = { en: 'unknown', ar: 'غير معروف' }
