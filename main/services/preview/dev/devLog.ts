/** Some print a mark for each step, and never end their line. */
const LONGEST_LINE = 4000

/** Puts together the lines of output that arrives in pieces. */
export class LineBuffer {
  #rest = ''

  /** The lines that a piece completes. */
  push(piece: string): string[] {
    // A return at the very end may be the first half of a line's end.
    const lines = (this.#rest + piece).split(/\r\n|\n|\r(?!$)/)
    this.#rest = (lines.pop() ?? '').slice(0, LONGEST_LINE)
    return lines
  }

  /** What was left without an end. */
  flush(): string[] {
    const rest = this.#rest
    this.#rest = ''
    return rest ? [rest] : []
  }
}

/** What speaks to a terminal: a sequence with figures, a text for its window, a character set, a single sign. */
const FOR_TERMINALS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with one
  /\x1b(?:\[[0-?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[()*+][0-9A-Z]|[ -~])/gi
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROLS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g

export const sanitizeLogLine = (line: string): string =>
  line.replace(FOR_TERMINALS, '').replace(CONTROLS, ' ').trimEnd()
