const HEADING = '## Remembered'
const MAX_FACTS = 80
const MAX_CHARS = 300

const BULLET = /^\s*[-*]\s/
const ANY_HEADING = /^\s*#{1,6}\s/

/**
 * A memory file that also holds this fact, above the others in their section. A fact that is there already, whenever
 * and in whatever case it was written, stays in its place and gets today's date.
 */
export function withFact(memory: string, fact: string, now = new Date()): string {
  const entry = `- ${now.toISOString().slice(0, 10)} — ${fact.slice(0, MAX_CHARS)}`
  const lines = memory.split('\n')
  const known = lines.findIndex((line) => keyOf(line) === keyOf(entry))
  if (known >= 0) return wholeFile(lines.with(known, entry))

  const heading = lines.findIndex((line) => line.trim() === HEADING)
  if (heading < 0) return wholeFile([...(memory.trim() ? [memory.trimEnd(), ''] : []), HEADING, entry])
  const next = lines.findIndex((line, at) => at > heading && ANY_HEADING.test(line))
  const end = next < 0 ? lines.length : next
  return wholeFile([
    ...lines.slice(0, heading + 1),
    ...withoutOldest([entry, ...lines.slice(heading + 1, end)]),
    ...lines.slice(end),
  ])
}

/** What people write between the facts stays. */
function withoutOldest(section: readonly string[]): string[] {
  let facts = 0
  return section.filter((line) => !BULLET.test(line) || ++facts <= MAX_FACTS)
}

const wholeFile = (lines: readonly string[]): string => `${lines.join('\n').trimEnd()}\n`

/** What a fact says, without its mark and its date. */
const keyOf = (line: string): string =>
  line
    .replace(/^[-*]\s+/, '')
    .replace(/^\d+-\d+-\d+\s+—\s+/, '')
    .toLowerCase()
    .trim()
