const PARTNER = new Map([
  [')', '('],
  [']', '['],
  ['}', '{'],
])

/** Comments and texts are taken whole, so that the brackets in them don't count. */
const TOKENS = new RegExp(
  [
    String.raw`(?://|#)[^\n]*`,
    String.raw`/\*[\s\S]*?(?:\*/|$)`,
    ...['"', "'", '`'].map((quote) => String.raw`${quote}[^${quote}\\]*(?:\\[\s\S][^${quote}\\]*)*${quote}?`),
    String.raw`[()[\]{}]`,
  ].join('|'),
  'g',
)

/** How many brackets stay open. One that closes nothing ends the count and is one more. */
export function bracketBalance(text: string): number {
  const open: string[] = []
  for (const [token] of text.matchAll(TOKENS)) {
    if ('([{'.includes(token)) open.push(token)
    else if (PARTNER.has(token) && open.pop() !== PARTNER.get(token)) return open.length + 1
  }
  return open.length
}
