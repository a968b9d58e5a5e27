import { redactSecrets } from './redact.ts'

/**
 * A text as it was typed, such as a command, with a label in place of each secret. Null when it tells a credential in
 * plain words: nobody can say where that ends.
 */
export function withoutSecrets(text: string): string | null {
  return SPOKEN.test(text) ? null : labelled(text)
}

/** The same for a heading, which has to say something: it ends where the credential begins. */
export function headingWithoutSecrets(text: string): string {
  const told = SPOKEN.exec(text)
  return told ? `${labelled(text.slice(0, told.index + told[0].length)).trimEnd()} …` : labelled(text)
}

const labelled = (text: string): string =>
  ASSIGNED.reduce((rest, shape) => rest.replace(shape, '$1[REDACTED]'), redactSecrets(text))

/** Whether a command line gives a credential its value. */
export const namesCredential = (line: string): boolean => ASSIGNED.some((shape) => line.search(shape) >= 0)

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
    String.raw`(?!(?:${NO_VALUE})(?![^\s.,;:!?)]))(?=\S)`,
    String.raw`|(?:كلم[ةه] (?:السر|المرور)|الرقم السري|باسوورد)\S*(?:\s+(?:هي|هو)|\s*[:=])\s*(?!(?:${NO_VALUE})(?!\S))(?=\S)`,
    // "Remember my password hunter2": nothing but a credential has digits just there.
    String.raw`|\b(?:my|our) (?:password|passphrase|passcode|pin(?: code)?|secret|token|api[ -]?key) (?=\S*\d)(?=\S{4})`,
    String.raw`|(?:كلم[ةه] (?:السر|المرور)|الرقم السري|باسوورد)\S* (?=\S*\p{Nd})(?=\S{4})`,
  ].join(''),
  'iu',
)
