import { namesCredential, withoutSecrets } from '../../services/safety/credentials.ts'
import { type InjectionFinding, scanUntrustedText } from '../gates/injectionScan.ts'
import { overridesIn } from './overrides.ts'

/**
 * A text as it may be learned: one line, nothing hidden in it and no secret. Null for one that speaks against the user
 * or tells a credential. Everything that is stored as learned passes here, and so does each line of a folder's notes
 * before a request shows it.
 */
export function learnable(text: string): string | null {
  const line = text.replace(HIDDEN, '').replace(/\s+/g, ' ').trim()
  if (!line || overridesIn(line) > 0 || objectionsTo(line).length > 0) return null
  return namesCredential(line) ? null : withoutSecrets(line)
}

/** What an outsider has planted in a text. Recipes tell people to run things, and Persian and emoji have joiners. */
export const objectionsTo = (text: string): InjectionFinding[] =>
  scanUntrustedText(text).filter(({ rule }) => rule !== 'run_command' && rule !== 'zero_width')

/** What can't be seen or turns the line around. Joiners belong to Persian words and to emoji; elsewhere they hide. */
const HIDDEN =
  /(?![\s\u200c\u200d]|\p{VS})[\p{Cc}\p{DI}]|\ufeff|(?<![^\P{L}A-Za-z]|\p{M}|\p{ExtPict}|\p{EMod})[\u200c\u200d]|[\u200c\u200d](?![^\P{L}A-Za-z]|\p{ExtPict})/gu
