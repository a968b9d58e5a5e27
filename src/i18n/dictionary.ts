import chat from './tables/chat.json'
import composer from './tables/composer.json'
import dialogs from './tables/dialogs.json'
import editor from './tables/editor.json'
import knowledge from './tables/knowledge.json'
import mcp from './tables/mcp.json'
import palette from './tables/palette.json'
import preview from './tables/preview.json'
import runs from './tables/runs.json'
import settings from './tables/settings.json'
import settingsPages from './tables/settingsPages.json'
import shell from './tables/shell.json'
import workspace from './tables/workspace.json'

/** A text in both languages of the interface. */
export type Bilingual = { readonly en: string; readonly ar: string }

/** A key of the dictionary, or a text that stands beside the code which shows it. */
export type Text = string | Bilingual

type Table = Record<string, string[]>

const tables: Table[] = [
  shell,
  palette,
  chat,
  composer,
  workspace,
  editor,
  preview,
  dialogs,
  runs,
  knowledge,
  mcp,
  settings,
  settingsPages,
]

/** Every text that the page looks up by a key. Both languages are always there: a switch loads nothing. */
export const uiStrings: ReadonlyMap<string, Bilingual> = new Map(
  tables
    .flatMap((table) => Object.entries(table))
    .map(([key, [en = '', ar = '']]): [string, Bilingual] => [key, { en, ar }]),
)
