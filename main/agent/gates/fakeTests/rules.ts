/** A sign that a test only looks like one. */
export interface FakeTestFinding {
  /** As the caller named it. */
  file: string
  /** From 1, which also stands for the whole file. */
  line: number
  rule: 'skipped-test' | 'tautology' | 'swallowed-error' | 'no-assertions' | 'mock-only' | 'too-large'
  severity: 'high' | 'medium' | 'warn'
  note: string
}

/** A sign that stands in one line. */
export interface LineRule extends Pick<FakeTestFinding, 'rule' | 'severity'> {
  pattern: RegExp
  note: string | ((match: RegExpExecArray) => string)
  /** The note says it all: the line itself is not shown. */
  isWhole?: boolean
}

const SHOWN_CHARS = 110

/** Every rule looks at every line, so that one line can have several faults. */
export function sweepLines(
  file: string,
  lines: readonly string[],
  rules: readonly LineRule[],
): FakeTestFinding[] {
  return lines.flatMap((text, index) =>
    rules.flatMap(({ pattern, rule, severity, note, isWhole }) => {
      const match = pattern.exec(text)
      if (!match) return []
      const said = typeof note === 'string' ? note : note(match)
      const shown = isWhole ? said : `${said}: ${text.trim().slice(0, SHOWN_CHARS)}`
      return [{ file, line: index + 1, rule, severity, note: shown }]
    }),
  )
}

export const indentOf = (line: string): number => line.length - line.trimStart().length
