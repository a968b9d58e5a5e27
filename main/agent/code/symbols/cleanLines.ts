/** What a family's comments look like. Markup has none that we would mistake for code. */
export type CommentStyle = 'c' | 'hash' | 'lua' | 'none'

// A quoted text ends with its line at the latest: an apostrophe somewhere must not hide the rest of the file.
const QUOTED = String.raw`"""[\s\S]*?"""|"(?:\\.|[^"\\\n])*"?|(?<!\w)'(?:\\.|[^'\\\n])*'?|${'`'}[^${'`'}\n]*${'`'}?`

const HIDDEN: Readonly<Record<Exclude<CommentStyle, 'none'>, RegExp>> = {
  c: new RegExp(String.raw`(?<!:)//.*|/\*[\s\S]*?(?:\*/|$)|${QUOTED}`, 'g'),
  hash: new RegExp(String.raw`(?<!\S)#.*|${QUOTED}`, 'g'),
  lua: new RegExp(String.raw`(?:--)?\[\[[\s\S]*?\]\]|--.*|${QUOTED}`, 'g'),
}

/** The lines of a text with blanks where comments and quoted texts stand. Everything else keeps its column. */
export function cleanLines(text: string, style: CommentStyle): string[] {
  const clean =
    style === 'none' ? text : text.replace(HIDDEN[style], (hidden) => hidden.replace(/[^\n]/g, ' '))
  return clean.split('\n')
}
