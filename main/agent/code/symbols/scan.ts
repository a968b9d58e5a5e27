/*
 * Finds declarations by trying one language's patterns on a text line by line, without parsing it.
 * The text is cleaned as a whole first, so the cleaned lines and the raw ones share an index. A
 * shared Blocks, where the language has marks for one, is told of the declaration found in a line
 * and then of the line itself.
 */
import { Blocks } from './blockEnds.ts'
import { cleanLines } from './cleanLines.ts'
import { type Form, PATTERNS, type PatternName, type Patterns } from './patterns.ts'
import type { Declaration } from './types.ts'

/** No declaration has its name further on. A pattern may look at a line many times. */
const READ = 500

/** Words of statements, which would pass for names. */
const STATEMENTS = new Set(
  `if else for while switch catch return do try new case default throw typeof await yield delete void super this
  function class struct enum interface namespace import export extends implements unless elsif def end fn let var const
  with except finally lambda match use package func defer local then begin rescue module until select range echo source
  require foreach elseif in as is not and or loop repeat print println`.split(/\s+/),
)

/** What a text declares, found line by line. One pass, however the text is made. */
export function scanDeclarations(name: PatternName, text: string): Declaration[] {
  const { comments, blocks: marks, verbatim, forms }: Patterns = PATTERNS[name]
  const blocks = marks && new Blocks(marks)
  const raw = text.split('\n')
  const found: Declaration[] = []
  for (const [index, clean] of cleanLines(text, comments).entries()) {
    const line = raw[index]?.slice(0, READ) ?? ''
    // Patterns normally see the cleaned line. Where `verbatim` fits it, they get the raw one, cut
    // to the same length.
    const read = verbatim?.test(clean) ? line : clean.slice(0, READ)
    for (const form of forms) {
      if (form.outside && !blocks?.isOutside) continue
      const declaration = declarationIn(form, read, line, index + 1)
      if (!declaration) continue
      found.push(declaration)
      blocks?.begin(declaration)
      break
    }
    // Comes after the forms, so `isOutside` above speaks of the lines before this one.
    blocks?.read(clean, index + 1)
  }
  blocks?.finish(raw.length)
  return found
}

function declarationIn(
  { pattern, kind, loose, tidy }: Form,
  read: string,
  line: string,
  at: number,
): Declaration | null {
  const { name: matched = '', word = '' } = pattern.exec(read)?.groups ?? {}
  const name = matched && tidy ? tidy(matched, line) : matched.trim()
  if (name === '' || (loose && STATEMENTS.has(name.toLowerCase()))) return null
  // A table of kinds is asked by the matched `word` in lower case; a word it lacks gives no
  // declaration, and the next form is tried.
  const found = typeof kind === 'string' ? kind : kind[word.toLowerCase()]
  return found ? { name, kind: found, line: at, endLine: at } : null
}
