import { createContext, Script } from 'node:vm'
import { searchExpression } from './expressions.ts'

/** A pattern may hold up the program for this long in one file, which then counts as one without a match. */
const MAX_FILE_MS = 250
/** What lies behind this in a line is not looked at. */
const MAX_LINE = 2000

/** The numbers, from 0, of the first lines that match. No further line is tested after the deadline. */
export type LineMatcher = (lines: string[], limit: number, deadline: number) => number[]

export function lineMatcher(pattern: string): LineMatcher {
  const expression = searchExpression(pattern)
  const match: LineMatcher = (lines, limit, deadline) => {
    const found: number[] = []
    for (const [index, line] of lines.entries()) {
      if (found.length >= limit || (index % 16 === 0 && Date.now() > deadline)) break
      if (expression.test(line.slice(0, MAX_LINE))) found.push(index)
    }
    return found
  }
  return /[*+?{|]/.test(pattern) ? interruptible(match) : match
}

/** Some expressions would try for hours on one line. Only a script with a time limit of its own can be stopped. */
function interruptible(match: LineMatcher): LineMatcher {
  const context = createContext({ run() {} })
  const script = new Script('run()')
  return (lines, limit, deadline) => {
    let found: number[] = []
    context.run = () => {
      found = match(lines, limit, deadline)
    }
    const timeout = Math.min(MAX_FILE_MS, Math.max(1, deadline - Date.now()))
    try {
      script.runInContext(context, { timeout })
    } catch {
      return []
    }
    return found
  }
}
