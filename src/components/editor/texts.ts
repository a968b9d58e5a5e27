/*
 * Hands three translation tables to the shared dictionary as soon as it is imported, and exports
 * one bilingual notice.
 */
import { addTexts, type Bilingual } from '../../i18n/dictionary.ts'
import editor from '../../i18n/tables/editor.json'
import onboarding from '../../i18n/tables/onboarding.json'
import workspace from '../../i18n/tables/workspace.json'

addTexts(editor, onboarding, workspace)

export const NOT_UTF8: Bilingual = { en: 'Not UTF-8: read-only', ar: 'ليس بترميز UTF-8: للقراءة فقط' }
