/** One way to break a line of code. */
export interface Operator {
  id: string
  /** A boundary that moves by one is often no fault at all: no input of the program may ever meet it. */
  severity: 'hard' | 'boundary'
  /** The broken line; null where there is nothing to break in this way. */
  apply(line: string, isPython: boolean): string | null
  /** What was done, in a few words. */
  describe(line: string, isPython: boolean): string
}

/** The order counts: of a line that can be broken in many ways, only the first are tried. */
export const OPS: readonly Operator[] = [
  {
    id: 'arith-assign-flip',
    severity: 'hard',
    apply: (line) =>
      flipped(line, [
        ['+=', '-='],
        ['-=', '+='],
        [/\*=(?!=)/g, '/='],
        [/\/=(?!=)/g, '*='],
      ]),
    describe: () => 'arithmetic-assignment flip: += ↔ -=',
  },
  {
    id: 'gt-flip',
    severity: 'boundary',
    // Neither an arrow nor a shift.
    apply: (line) =>
      flipped(line, [
        [/(?<![<>=!])>=(?!=)/, '>'],
        [/(?<![<>=!-])>(?![>=])/, '>='],
      ]),
    describe: () => 'boundary flip: > ↔ >=',
  },
  {
    id: 'lt-flip',
    severity: 'boundary',
    apply: (line) =>
      flipped(line, [
        [/(?<![<>=!])<=(?!=)/, '<'],
        [/(?<![<>=!+])<(?![<=])/, '<='],
      ]),
    describe: () => 'boundary flip: < ↔ <=',
  },
  {
    id: 'eq-flip',
    severity: 'hard',
    apply: (line, isPython) => flipped(line, isPython ? PYTHON_EQUALITY : EQUALITY),
    describe: (line) => `equality flip on: ${/={2,3}|!={1,2}/.exec(line)?.[0] ?? 'operator'} → negated`,
  },
  {
    id: 'logic-flip',
    severity: 'hard',
    apply: (line) =>
      flipped(line, [
        ['&&', '||'],
        ['||', '&&'],
      ]),
    describe: () => 'logic flip: && ↔ ||',
  },
  {
    id: 'bool-return-flip',
    severity: 'hard',
    apply: (line, isPython) => flipped(line, isPython ? PYTHON_RETURNS : RETURNS),
    describe: () => 'boolean return flip',
  },
  {
    id: 'condition-delete',
    severity: 'hard',
    apply(line, isPython) {
      const condition = GUARD.exec(line)?.[1]?.trim()
      if (!condition || /^(?:true|false)$/i.test(condition)) return null
      return line.replace(GUARD, isPython ? 'if (True)' : 'if (true)')
    },
    describe: () => 'condition deleted: guard forced true',
  },
  {
    id: 'numeric-bump',
    severity: 'hard',
    apply: (line) => (NUMBER.test(line) ? line.replace(NUMBER, next) : null),
    describe(line) {
      const digits = NUMBER.exec(line)?.[0] ?? '0'
      return `numeric constant ${digits} → ${next(digits)}`
    },
  },
  {
    id: 'string-clobber',
    severity: 'hard',
    apply(line) {
      // A text beside these may be markup, a template or a part of a longer one.
      if (/[{+\-*/<>]|&&|\|\|/.test(line)) return null
      const [, quote, content = ''] = LITERAL.exec(line) ?? []
      return content.trim() ? line.replace(LITERAL, `${quote}varova-mutation${quote}`) : null
    },
    describe: () => 'string constant clobbered',
  },
]

/** What is sought, and what comes in its place: everywhere, unless it is a pattern that seeks one match. */
type Flip = readonly [from: string | RegExp, to: string]

const EQUALITY: readonly Flip[] = [
  ['===', '!=='],
  ['!==', '==='],
  [/(?<![=!<>])==(?!=)/, '!='],
  [/(?<![=!<>])!=(?!=)/, '=='],
]
const PYTHON_EQUALITY: readonly Flip[] = [
  [/(?<![=!<>])==(?!=)/, '!='],
  [/!=(?!=)/, '=='],
]
const RETURNS: readonly Flip[] = [
  [/\breturn\s+true\b/, 'return false'],
  [/\breturn\s+false\b/, 'return true'],
]
const PYTHON_RETURNS: readonly Flip[] = [
  [/\breturn\s+True\b/, 'return False'],
  [/\breturn\s+False\b/, 'return True'],
]

/** The first that finds something is the one. */
function flipped(line: string, flips: readonly Flip[]): string | null {
  for (const [from, to] of flips) {
    const broken = typeof from === 'string' ? line.replaceAll(from, to) : line.replace(from, to)
    if (broken !== line) return broken
  }
  return null
}

const GUARD = /\bif\s*\(([^()]*)\)/
const NUMBER = /(?<![\w.])\d+(?![\w.])/
const LITERAL = /(["'])((?:(?!\1)[^\\]|\\.)*)\1/

const next = (digits: string): string => String(BigInt(digits) + 1n)
