const PARTNER = new Map([
  [')', '('],
  [']', '['],
  ['}', '{'],
])

/** Comments and texts are taken whole, so that the brackets in them don't count. */
const tokens = (lineComment: string): RegExp =>
  new RegExp(
    [
      String.raw`(?:${lineComment})[^\n]*`,
      String.raw`/\*[\s\S]*?(?:\*/|$)`,
      ...['"', "'", '`'].map(
        (quote) => String.raw`${quote}[^${quote}\\]*(?:\\[\s\S][^${quote}\\]*)*${quote}?`,
      ),
      String.raw`[()[\]{}]`,
    ].join('|'),
    'g',
  )

const CODE = tokens('//|#')
/** "#" begins a colour or a name, and an address may stand without quotes. */
const STYLES = tokens('(?<!:)//')

/** How many brackets stay open. One that closes nothing ends the count and is one more. */
export function bracketBalance(text: string, holdsStyles = false): number {
  const open: string[] = []
  for (const [token] of text.matchAll(holdsStyles ? STYLES : CODE)) {
    if ('([{'.includes(token)) open.push(token)
    else if (PARTNER.has(token) && open.pop() !== PARTNER.get(token)) return open.length + 1
  }
  return open.length
}
