/** The words of a line as a person types it. A run in double quotes is one word, without them; there are no escapes. */
export const splitArgs = (line: string): string[] =>
  (line.match(/"[^"]*"|\S+/g) ?? []).map((word) => word.replace(/^"(.*)"$/s, '$1'))

/** The line that reads back as these arguments. One that holds both blanks and quotes has none. */
export const joinArgs = (args: readonly string[]): string =>
  args.map((arg) => (isOneWord(arg) ? arg : `"${arg}"`)).join(' ')

function isOneWord(arg: string): boolean {
  const [word, ...more] = splitArgs(arg)
  return word === arg && more.length === 0
}
