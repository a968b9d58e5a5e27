/* A text of the model's inside a shell command line stays one word, and never becomes an option. */

const onWindows = process.platform === 'win32'

/** One word of a POSIX shell. */
export const shQuote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`

/** The name of a test, or a part of it, without anything that means something to a shell or a test runner. */
export const sanitizePatternArg = (text: string): string =>
  text
    .replace(/[^A-Za-z0-9_ .:/@+*=,-]/g, '')
    .trim()
    .slice(0, 120)

/** A pattern that was sanitised, as one word of the system's own shell; empty for an empty one. */
export function embedPattern(pattern: string, windows = onWindows): string {
  if (pattern === '') return ''
  if (!windows) return shQuote(pattern)
  return pattern.includes(' ') ? `"${pattern}"` : pattern
}

/** A path as one word of the system's own shell; without one, the folder that the command runs in. */
export function embedPathArg(path: string, windows = onWindows): string {
  const place = path.startsWith('-') ? `./${path}` : path || '.'
  if (!windows) return shQuote(place)
  // Nothing can stand for them between the quotes of this shell.
  if (/["\r\n]/.test(place))
    throw new Error(`A path in a command cannot hold a quote or a line break: ${JSON.stringify(place)}`)
  return `"${place}"`
}
