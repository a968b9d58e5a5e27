/*
 * Adds the onboarding and release-note tables to the dictionary on import.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import onboarding from '../../i18n/tables/onboarding.json'
import whatsNew from '../../i18n/tables/whatsNew.json'

addTexts(onboarding, whatsNew)
