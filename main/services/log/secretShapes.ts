/** A quoted text or one word; of a quoted text that was cut, its first word. */
const VALUE = String.raw`(?:"[^"\n]*"|'[^'\n]*'|["']?[^\s&;"']+)`
const TOKEN = '[a-z0-9._~+/=-]{8,}'

/** What may follow the name of a secret and is none. */
const NO_SECRET = [
  String.raw`["']?(?:Bearer )?\[REDACTED`, // an earlier row has seen to it
  String.raw`(?:null|none|undefined|true|false|string|number|boolean)(?:[\s,;&|)\]}]|$)`, // nothing, or its type
  String.raw`(?:- )?[\w-]+:\s`, // a member of its own, on the next line
  String.raw`["'][,;)\]}]*(?:\s|$)`, // the end of a text such as "Password: "
].join('|')

/** A name, such as the end of DB_PASSWORD, with its value. `$1` is all that stands before the value. */
const assigned = (names: string, value: string): RegExp =>
  new RegExp(String.raw`(?<![a-z0-9])((?:${names})["']?\s*(?:=>|:=|[:=])\s*)(?!${NO_SECRET})${value}`, 'gi')

const BEGIN = '-----BEGIN [A-Z ]*PRIVATE KEY(?: BLOCK)?-----'
const END = '-----END [A-Z ]*PRIVATE KEY(?: BLOCK)?-----'

/**
 * What secrets look like, and the label that a tool's output shows in their place. Each row sees what the ones before
 * it have left. Every pattern must stay linear in time: the texts come from anywhere.
 */
export const SECRET_SHAPES: readonly (readonly [shape: RegExp, label: string])[] = [
  // The package names that begin with "sk-learn" are none.
  [/\bsk-(?!learn)[\w-]{10,}/g, '[REDACTED_API_KEY]'],
  [new RegExp(String.raw`\bBearer\s+${TOKEN}`, 'gi'), 'Bearer [REDACTED]'],
  [/\b(?:AKIA|ASIA|ABIA|ACCA)[A-Z0-9]{16}\b/g, '[REDACTED_AWS_KEY]'],
  [/\bgh[pousr]_[A-Za-z0-9]{16,}\b/g, '[REDACTED_GITHUB_TOKEN]'],
  [/\bgithub_pat_\w{20,}/g, '[REDACTED_GITHUB_TOKEN]'],
  [/\bglpat-[\w-]{16,}/g, '[REDACTED_GITLAB_TOKEN]'],
  [/\bxox[abprs]-[A-Za-z0-9-]{10,}(?!\w)/g, '[REDACTED_SLACK_TOKEN]'],
  [/\bAIza[\w-]{30,}/g, '[REDACTED_GOOGLE_KEY]'],
  [/\b[sr]k_(?:live|test)_[A-Za-z0-9]{10,}\b/g, '[REDACTED_STRIPE_KEY]'],
  // A block ends before the next one begins. Of one that was cut, the lines that are there are hidden.
  [
    new RegExp(
      String.raw`${BEGIN}(?:(?:(?!-----BEGIN )[\s\S])*?${END}|(?:(?:\s|\\[rn])+[A-Za-z0-9+/=]{16,})+)`,
      'g',
    ),
    '[REDACTED_PRIVATE_KEY]',
  ],
  [
    assigned('(?:aws_?|_)?secret[_-]?access[_-]?key(?:_id)?|aws_session_token', VALUE),
    '[REDACTED_AWS_SECRET]',
  ],
  // A credential may follow the name of its scheme.
  [
    assigned('authorization|x-api-key', String.raw`(?:"[^"\n]*"|'[^'\n]*'|\S+(?:\s+${TOKEN})?)`),
    '$1[REDACTED]',
  ],
  [
    assigned('password|passwd|pwd|(?:client[_-]?)?secret|api[_-]?key|access[_-]?token|auth[_-]?token', VALUE),
    '$1[REDACTED]',
  ],
  // A short value of these is an ordinary word, as in "Unexpected token: comma".
  [assigned('token|credential', String.raw`(["']?)${TOKEN}\2`), '$1[REDACTED]'],
  // The password in an address.
  [/(?<=:\/\/[^\s/:@]*:)[^\s/@]+(?=@)/g, '[REDACTED]'],
]
