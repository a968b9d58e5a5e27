/*
 * Registers three translation tables through addTexts as soon as it is imported, so they come in
 * with the first module that needs these texts, and holds the wording for sessions in English and
 * Arabic.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import journal from '../../../i18n/tables/journal.json'
import sessions from '../../../i18n/tables/sessions.json'
import workspace from '../../../i18n/tables/workspace.json'

addTexts(sessions, journal, workspace)

export const EYEBROW = { en: '04 / SESSIONS', ar: '٠٤ / الجلسات' }
export const UNREADABLE = { en: 'Could not read the sessions', ar: 'تعذّرت قراءة الجلسات' }
export const GONE = { en: 'The session is no longer there', ar: 'لم تعد الجلسة موجودة' }

/** The name goes where the braces are. */
export const CONFIRM_DELETE = {
  en: 'Delete “{title}”? This cannot be undone.',
  ar: 'هل تحذف «{title}»؟ لا يمكن التراجع عن ذلك.',
}
