import { addTexts } from '../../i18n/dictionary.ts'
import editor from '../../i18n/tables/editor.json'
import onboarding from '../../i18n/tables/onboarding.json'
import workspace from '../../i18n/tables/workspace.json'

addTexts(editor, onboarding, workspace)
