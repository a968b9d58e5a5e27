const words = (text: string) => new Set(text.split(' '))

// The HTML that means something in an answer. All other tags are the text that they are.

/** Tags that stand in a line. */
export const LETTER_TAGS = words('b em i kbd mark s strong sub sup u')
/** Tags around whole paragraphs. */
export const FOLD_TAGS = words('details summary')
/** Tags that nothing has to close. */
const SINGLE_TAGS = words('br hr p')

const NAMES = [...LETTER_TAGS, ...FOLD_TAGS, ...SINGLE_TAGS].join('|')
const ATTRIBUTES = `(?:\\s(?:"[^"]*"|'[^']*'|[^'"<>])*)?`

/** Finds them with their attributes, and comments. Gives the slash of a closing tag, then the name. */
export const TAG_OR_COMMENT = new RegExp(`<!--[\\s\\S]*?-->|<(/?)(${NAMES})${ATTRIBUTES}/?>`, 'gi')
