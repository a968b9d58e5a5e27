/** Where a text stops being JSON, and why. */
export interface JsonError {
  /**
   * Line and column count from 1, and the column counts UTF-16 units, so an emoji may take two.
   */
  line: number
  column: number
  /** Of the value that was being read, such as `data.items[2].name`. */
  path: string
  hint: string
}

/** The key of the member, or the index of the element, whose value is being read. */
type Frame = string | number

/**
 * Keeps the recursion of value, object and array far from the end of the call stack. The outermost
 * value has depth 0.
 */
const MAX_DEPTH = 200
const LITERALS = ['true', 'false', 'null']
const NUMBER = /^-?(?:0|[1-9]\d*)(?:\.\d+)?(?:e[+-]?\d+)?$/i

/**
 * Carries a finding out of the nested calls at once; its message becomes the hint, and `at` is an
 * offset into the text.
 */
class Fault extends Error {
  readonly at: number
  constructor(hint: string, at: number) {
    super(hint)
    this.at = at
  }
}

/** The first place that breaks the grammar. The reader of the language says neither line nor path. */
export function jsonFirstError(text: string): JsonError | null {
  const frames: Frame[] = []
  try {
    scan(text, frames)
    return null
  } catch (error) {
    // Other errors say nothing about the text, so they go on to the caller.
    if (!(error instanceof Fault)) throw error
    const before = text.slice(0, error.at)
    return {
      line: before.split('\n').length,
      column: before.length - before.lastIndexOf('\n'),
      path: pathOf(frames),
      hint: error.message,
    }
  }
}

/** Leaves the frames that are open where the text breaks. */
function scan(text: string, frames: Frame[]): void {
  // The one cursor that the functions below share. Each leaves it behind what it has read, or on
  // the fault.
  let at = 0
  value(0)
  if (next() !== '') throw new Fault('unexpected content after the JSON value', at)

  /** The character after any blanks; empty at the end. */
  function next(): string {
    at = endOf(/[ \t\n\r]*/y)
    return text.charAt(at)
  }

  function endOf(run: RegExp): number {
    // A sticky expression matches only at lastIndex. The runs passed in may be empty, so they
    // always match, and lastIndex ends behind the run or stays where it was.
    run.lastIndex = at
    run.test(text)
    return run.lastIndex
  }

  function character(): string {
    return `'${String.fromCodePoint(text.codePointAt(at) ?? 0)}'`
  }

  function value(depth: number): void {
    if (depth > MAX_DEPTH) throw new Fault('nesting deeper than 200 levels', at)
    const first = next()
    if (first === '') throw new Fault('unexpected end of input — JSON is incomplete', at)
    if (first === '{') object(depth)
    else if (first === '[') array(depth)
    else if (first === '"') string()
    else if (/[tfn]/.test(first)) literal()
    else if (/[-\d]/.test(first)) number()
    else throw new Fault(`unexpected character ${character()} — expected a JSON value`, at)
  }

  function object(depth: number): void {
    at++
    if (next() === '}') {
      at++
      return
    }
    for (;;) {
      const first = next()
      if (first === '') throw new Fault('unexpected end of input — object not closed', at)
      if (first !== '"') throw new Fault(`expected a "key": in the object, found ${character()}`, at)
      const key = string()
      if (next() !== ':') throw new Fault(`expected ':' after the key "${key}"`, at)
      at++
      // Pushed only once the colon is read, so a fault in the key itself is placed in the
      // enclosing object. A throw skips the pop, which is how the path survives.
      frames.push(key)
      value(depth + 1)
      frames.pop()
      if (isClosed('}', 'object')) return
    }
  }

  function array(depth: number): void {
    at++
    if (next() === ']') {
      at++
      return
    }
    frames.push(0)
    for (let read = 1; ; read++) {
      value(depth + 1)
      // The index moves on before the separator is checked, so '[1 2]' is reported at [1], the
      // element that could not begin.
      frames[frames.length - 1] = read
      if (isClosed(']', 'array')) break
    }
    frames.pop()
  }

  /** What stands behind a member or an element. */
  function isClosed(end: '}' | ']', what: 'object' | 'array'): boolean {
    const mark = next()
    if (mark === '') throw new Fault(`unexpected end of input — ${what} not closed`, at)
    if (mark !== ',' && mark !== end)
      throw new Fault(`expected ',' or '${end}' in the ${what}, found ${character()}`, at)
    // After a comma the caller's loop demands another member or element, which is how '[1,]' gets
    // refused.
    at++
    return mark === end
  }

  function string(): string {
    const start = at
    at++
    for (;;) {
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what may not stand in a string
      at = endOf(/[^"\\\0-\x1F]*/y)
      const mark = text.charAt(at)
      if (mark === '') throw new Fault('unterminated string — missing closing "', at)
      if (mark === '"') {
        at++
        return JSON.parse(text.slice(start, at))
      }
      if (mark !== '\\') throw new Fault('raw control character inside a string', at)
      escaped()
    }
  }

  function escaped(): void {
    const mark = text.charAt(at + 1)
    // Must come first: at the end of the text the mark is empty, and includes('') further down
    // would accept it.
    if (mark === '') throw new Fault('unterminated escape — missing closing "', at + 1)
    if (mark === 'u' && !/^[\da-f]{4}$/i.test(text.slice(at + 2, at + 6)))
      throw new Fault('bad \\u escape — need 4 hex digits', at)
    if (!'"\\/bfnrtu'.includes(mark)) throw new Fault(`invalid escape \\${mark} inside a string`, at)
    at += mark === 'u' ? 6 : 2
  }

  function literal(): void {
    const word = LITERALS.find((each) => text.startsWith(each, at))
    if (!word) throw new Fault(`invalid literal starting at '${text.slice(at, at + 8)}'`, at)
    at += word.length
  }

  function number(): void {
    // Takes the whole run before judging it, so '01' is one invalid number and not a 0 followed by
    // stray content.
    const end = endOf(/[\d.eE+-]*/y)
    if (!NUMBER.test(text.slice(at, end))) throw new Fault('invalid JSON number', at)
    at = end
  }
}

function pathOf(frames: readonly Frame[]): string {
  // The frames data, items, 2, name give ".data.items[2].name", which then loses its leading dot.
  // Keys that are no plain identifiers go in brackets and quotes. Without frames the path is
  // "(root)".
  const pieces = frames.map((frame) => {
    if (typeof frame === 'number') return `[${frame}]`
    return /^[a-z_$][\w$]*$/i.test(frame) ? `.${frame}` : `["${frame}"]`
  })
  return pieces.join('').replace(/^\./, '') || '(root)'
}
