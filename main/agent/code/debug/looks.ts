import type { DebugKind } from './evidence.ts'

/** Python's calls that only look, and its words behind which a bracket calls nothing. */
const HARMLESS = 'len|type|repr|str|in|is|and|or|not|if|else'
const CALL = new RegExp(
  `(?<!(?:^|[-+*/%<>=&|^~@!:,([{]|(?<![\\p{L}\\p{N}_]|\\.\\s*)(?:${HARMLESS}))\\s*)\\(`,
  'u',
)
const ASSIGNMENT = /(?<![=!<>])=(?!=)|(?:<<|>>)=/
const STATEMENT = /^(?:import|from|del|raise|assert|global|nonlocal|exec|print)\b|;/

/**
 * Whether an expression may be tried without asking. JavaScript itself stops one that would change something; of
 * Python's, those pass in which nothing is called or assigned.
 */
export function onlyLooks(kind: DebugKind, expression: string): boolean {
  if (kind === 'node') return true
  return ![/[\r\n]/, CALL, ASSIGNMENT, STATEMENT].some((pattern) => pattern.test(expression))
}

/** What JavaScript says when it has stopped one. Nothing has changed then. */
export const wouldChange = (error: string): boolean => error.includes('Possible side-effect')
