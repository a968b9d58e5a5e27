/**
 * Whether a text is one statement that asks for something. A session that may only read is no fence by itself: a second
 * statement could open another one, and some statements write on the server's own disk.
 */
export function isPlainQuestion(sql: string): boolean {
  const statement = sql.trim().replace(/;$/, '')
  return (
    /^(?:select|with|values|table|show|explain|describe|desc)\b/i.test(statement) &&
    // In a text it is refused too: where a text ends, the server alone can say.
    !statement.includes(';') &&
    !/\b(?:outfile|dumpfile)\b/i.test(statement)
  )
}

/** A text, a name in quotes, a comment, a body between dollars, the end of a statement, or a word. */
const PIECE =
  /'[^'\\]*(?:(?:\\.|'')[^'\\]*)*'|"[^"]*"|`[^`]*`|--[^\n]*|\/\*.*?\*\/|(\$\w*\$).*?\1|;|[\w.]+|[^\s\w.]/gs
const COMMENT = /^(?:--|\/\*)/

/** How many statements a script holds. The ones in the body of a trigger belong to it. */
export function countStatements(sql: string): number {
  let count = 0
  let words = 0
  let hasBody = false
  let depth = 0
  for (const [piece] of sql.matchAll(PIECE)) {
    const word = piece.toLowerCase()
    if (COMMENT.test(word)) continue
    if (word === ';' && depth === 0) {
      words = 0
      hasBody = false
      continue
    }
    words += 1
    if (words === 1) count += 1
    // Alone, "begin" opens a transaction.
    if (words > 1 && word === 'trigger') hasBody = true
    if (hasBody && (word === 'begin' || word === 'case')) depth += 1
    if (hasBody && word === 'end') depth = Math.max(0, depth - 1)
  }
  return count
}
