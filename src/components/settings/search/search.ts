import { SETTINGS_GROUPS, type SettingsGroup } from '../sections.tsx'
import entries from './entries.json'

export interface SettingsSearchEntry {
  id: string
  /** The section whose page holds the setting. */
  section: string
  en: string
  ar: string
  /** Whatever else finds it, in both languages. Arabic as people type it, without marks. */
  keywords: readonly string[]
}

/** The entries that stand on another page than their name says. */
const ELSEWHERE: Readonly<Record<string, string>> = {
  'models.provider': 'providers',
  'models.apiKeys': 'providers',
  'models.liveList': 'providers',
  'artifacts.proof': 'evidence',
  'library.wiki': 'general',
}

/** In the order of the hits. */
export const SETTINGS_SEARCH_INDEX: readonly SettingsSearchEntry[] = Object.entries(entries).map(
  ([id, [en = '', ar = '', ...keywords]]) => ({
    id,
    section: ELSEWHERE[id] ?? id.slice(0, id.indexOf('.')),
    en,
    ar,
    keywords,
  }),
)

/** The entries with the text in a label or a keyword, whatever the language of the page. */
export function searchSettings(query: string): SettingsSearchEntry[] {
  const wanted = query.trim().toLowerCase()
  if (wanted === '') return []
  return SETTINGS_SEARCH_INDEX.filter(({ en, ar, keywords }) =>
    [en, ar, ...keywords].some((text) => text.toLowerCase().includes(wanted)),
  )
}

export interface HitGroup {
  group: SettingsGroup
  hits: readonly SettingsSearchEntry[]
}

/** The hits by section, in the order of the list of sections. */
export const groupHits = (hits: readonly SettingsSearchEntry[]): HitGroup[] =>
  SETTINGS_GROUPS.map((group) => ({
    group,
    hits: hits.filter(({ section }) => section === group.id),
  })).filter((one) => one.hits.length > 0)
