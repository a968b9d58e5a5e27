import { redactSecrets } from '../../services/safety/redact.ts'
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
  return ASSIGNED.some((shape) => line.search(shape) >= 0) ? null : withoutSecrets(line)
}

/** What an outsider has planted in a text. Recipes tell people to run things, and Persian and emoji have joiners. */
export const objectionsTo = (text: string): InjectionFinding[] =>
  scanUntrustedText(text).filter(({ rule }) => rule !== 'run_command' && rule !== 'zero_width')

/**
 * A text as it was typed, such as a command, with a label in place of each secret. Null when it tells a credential in
 * plain words: nobody can say where that ends.
 */
export function withoutSecrets(text: string): string | null {
  if (SPOKEN.test(text)) return null
  return ASSIGNED.reduce((rest, shape) => rest.replace(shape, '$1[REDACTED]'), redactSecrets(text))
}

/** What can't be seen or turns the line around. Joiners belong to Persian words and to emoji; elsewhere they hide. */
const HIDDEN =
  /(?![\s\u200c\u200d]|\p{VS})[\p{Cc}\p{DI}]|\ufeff|(?<![^\P{L}A-Za-z]|\p{M}|\p{ExtPict}|\p{EMod})[\u200c\u200d]|[\u200c\u200d](?![^\P{L}A-Za-z]|\p{ExtPict})/gu

const WORD = String.raw`(?!\[REDACTED)(?:"[^"\n]*"|'[^'\n]*'|[^\s"';&|]+)`

/** Where a command line names a credential; `$1` is all that stands before the value. */
const ASSIGNED: readonly RegExp[] = [
  new RegExp(
    `((?<![A-Za-z0-9_])(?!PWD=|OLDPWD=)[A-Z0-9_]*(?:PASSWORD|PASSWD|PASSPHRASE|PASS|PWD|SECRET|TOKEN|_KEY)=)${WORD}`,
    'g',
  ),
  new RegExp(
    String.raw`((?<!\S)--?(?!no-)(?:[a-z]+-){0,4}(?:password|passwd|passphrase|pass|secret|token|api-?key)[ =])(?!-)${WORD}`,
    'gi',
  ),
  new RegExp(String.raw`(\b(?:mysql|mariadb)[\w-]*\s(?:[^\n|;&]{0,400}?\s)?-p)${WORD}`, 'g'),
  new RegExp(String.raw`(\bsshpass\s+-p\s*)${WORD}`, 'g'),
  new RegExp(String.raw`(\bcurl\s(?:[^\n|;&]{0,400}?\s)?(?:-u|--user)[ =]?["']?[^\s:"']+:)${WORD}`, 'g'),
]

/** What people say of a credential without telling it. */
const NO_VALUE = [
  '[a-z]+ed', // stored, required, hashed ...
  'not|never|always|only|also|in|on|at|from|for|by|with|the|an?|too|now|then|what|where|kept|read|set|sent|wrong',
  'correct|empty|missing|invalid|valid|optional|mandatory|secret|safe|unsafe|old|new|short|long|weak|strong|null',
  'في|غير|ليست|مطلوبة|خاطئة|صحيحة|فارغة|محفوظة',
].join('|')

/** "My password is ...", in the languages of the window. */
const SPOKEN = new RegExp(
  [
    String.raw`\b(?:password|passwort|passphrase|passcode|pass\s?word|pin(?: code)?|secret|token|api[ -]?key|credentials?)`,
    String.raw`(?:\s+(?:for|of|to)(?:\s+[^\s.,;:]+){1,4}?)?\s+(?:is|are|was|ist)\s*:?\s+`,
    String.raw`(?!(?:${NO_VALUE})(?![^\s.,;:!?)]))[^\s]`,
    String.raw`|(?:كلم[ةه] (?:السر|المرور)|الرقم السري|باسوورد)\S*(?:\s+(?:هي|هو)|\s*[:=])\s*(?!(?:${NO_VALUE})(?!\S))\S`,
  ].join(''),
  'iu',
)
