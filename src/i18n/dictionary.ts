import type { Bilingual } from '../../shared/run/vocabulary.ts'
import chat from './tables/start/chat.json'
import commands from './tables/start/commands.json'
import composer from './tables/start/composer.json'
import shell from './tables/start/shell.json'

export type { Bilingual }

/** A key of the dictionary, or a text that stands beside the code which shows it. */
export type Text = string | Bilingual

/** Each key with its text in English and in Arabic. */
type Table = Readonly<Record<string, readonly string[]>>

const texts = new Map<string, Bilingual>()

/** Every text that the page can look up by a key so far. Both languages come together: a switch loads nothing. */
export const uiStrings: ReadonlyMap<string, Bilingual> = texts

/** For the `texts.ts` of a surface: its texts come with its script. What the start needs stands in `tables/start/`. */
export function addTexts(...tables: Table[]): void {
  for (const [key, [en = '', ar = '']] of tables.flatMap((table) => Object.entries(table)))
    texts.set(key, { en, ar })
}

addTexts(shell, chat, composer, commands)
