import { addTexts } from '../../i18n/dictionary.ts'
import subagents from '../../i18n/tables/subagents.json'

addTexts(subagents)
