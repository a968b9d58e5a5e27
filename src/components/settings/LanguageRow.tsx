import { fields as f } from '../../../shared/settings/fields.ts'
import { ChoiceRow } from './kit/rows.tsx'

/** Each language under its own name, so that nobody is locked out of theirs. */
export const LANGUAGE_NAMES = { en: 'English', ar: 'العربية' }

export const LanguageRow = () => <ChoiceRow of={f.language} k="settings.language" labels={LANGUAGE_NAMES} />
