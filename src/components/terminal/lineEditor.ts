/** What the user is typing, or a command that is running and gets the keys instead. */
export interface Line {
  text: string
  isRunning: boolean
}

export interface Look {
  prompt: string
  /** How many cells a letter takes on the screen. */
  cellsOf: (letter: string) => number
}

export interface Typed {
  line: Line
  /** What the screen shows of it. */
  shown?: string
  call?: { run: string } | { write: string } | { interrupt: true }
}

export const EMPTY: Line = { text: '', isRunning: false }

const ENTER = '\r'
const BACKSPACE = '\x7f'
const INTERRUPT = '\x03'

/** The shell behind the terminal reads whole lines, so the line is edited here. A paste arrives in one piece. */
export function typeInto(line: Line, data: string, look: Look): Typed {
  if (data === INTERRUPT) return { line: { ...line, text: '' }, call: { interrupt: true } }
  if (line.isRunning) return typeToCommand(line, data)
  if (data === ENTER) return enter(line, look)
  if (data === BACKSPACE) return erase(line, look)
  if (!isText(data)) return { line }
  const text = withPlainBreaks(data)
  return { line: { ...line, text: line.text + text }, shown: visible(text) }
}

function typeToCommand(line: Line, data: string): Typed {
  if (data === ENTER) return { line, shown: '\r\n', call: { write: '\n' } }
  if (data === BACKSPACE) return { line, call: { write: data } }
  if (!isText(data)) return { line }
  const text = withPlainBreaks(data)
  return { line, shown: visible(text), call: { write: text } }
}

const enter = ({ text }: Line, { prompt }: Look): Typed =>
  text.trim()
    ? { line: { text: '', isRunning: true }, shown: '\r\n', call: { run: text } }
    : { line: EMPTY, shown: `\r\n${prompt}` }

function erase(line: Line, { prompt, cellsOf }: Look): Typed {
  const last = [...letters.segment(line.text)].at(-1)?.segment
  if (last === undefined) return { line }
  const text = line.text.slice(0, -last.length)
  // No key leads back over a line break on the screen: the rest is shown anew.
  if (last === '\n') return { line: { ...line, text }, shown: `\r\n${prompt}${visible(text)}` }
  const cells = [...visible(last)].reduce((sum, point) => sum + cellsOf(point), 0)
  const back = '\b'.repeat(cells)
  return { line: { ...line, text }, shown: back + ' '.repeat(cells) + back }
}

const letters = new Intl.Segmenter()

/** Neither a control character nor what arrow and function keys send. */
const isText = (data: string): boolean => data >= ' ' || (data.length > 1 && !data.startsWith('\x1b'))

/** Otherwise the shell would look for a program named "ls\r". */
const withPlainBreaks = (text: string): string => text.replace(/\r\n?/g, '\n')

/** A pasted control character could hide a part of the line that is about to run. It is shown by its own sign. */
export const visible = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  text.replace(/[\0-\x09\x0b-\x1f]/g, (control) => String.fromCharCode(0x24_00 + control.charCodeAt(0)))
