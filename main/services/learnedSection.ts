const HEADING = '## Learned'
const MAX_ENTRIES = 60

/** The mark of a list entry, with the blanks behind it. */
const BULLET = /^[-*•]\s+(?=\S)/

/** What a list holds, entry by entry, without its marks. Other lines are none. */
export const listEntries = (lines: readonly string[]): string[] =>
  lines
    .map((line) => line.trim())
    .filter((line) => BULLET.test(line))
    .map((line) => line.replace(BULLET, ''))

/** What a memory file has learned so far. */
export const learnedEntries = (memory: string): string[] => sectionOf(memory.split(/\r?\n/)).entries

/**
 * A memory file that also holds these entries. The oldest make room. The same text comes back when it holds them all.
 */
export function mergeLearnedSection(memory: string, additions: readonly string[]): string {
  const lines = memory.split(/\r?\n/)
  const { start, end, entries, prose } = sectionOf(lines)
  const fresh = additions
    .map((addition) => addition.trim().replace(BULLET, ''))
    .filter((entry) => entry !== '' && !entries.includes(entry))
  if (fresh.length === 0) return memory

  const section = [HEADING, ...[...entries, ...fresh].slice(-MAX_ENTRIES).map((entry) => `- ${entry}`)]
  // Whoever writes at the end of the file writes into this section.
  if (prose) section.push('', prose)
  if (start >= 0) return [...lines.slice(0, start), ...section, ...lines.slice(end)].join('\n')
  const before = memory.trimEnd()
  return [...(before ? [before, ''] : []), ...section, ''].join('\n')
}

/** A memory file without that section, and with all that stands around it. */
export function withoutLearned(memory: string): string {
  const lines = memory.split('\n')
  const { start, end } = sectionOf(lines)
  if (start < 0) return memory
  const [before, after] = [lines.slice(0, start), lines.slice(end)]
  if (after.join('').trim() !== '') return [...before, ...after].join('\n')
  const rest = before.join('\n').trimEnd()
  return rest && `${rest}\n`
}

/** From the heading to the next, or to the end of the file; `start` is below 0 when there is none. */
function sectionOf(lines: readonly string[]) {
  const start = lines.findIndex((line) => line.trim().toLowerCase() === HEADING.toLowerCase())
  if (start < 0) return { start, end: start, entries: [], prose: '' }
  const next = lines.findIndex((line, at) => at > start && /^#{1,6}[ \t]/.test(line.trim()))
  // The last line of a whole file is empty, and stays.
  const end = next > 0 ? next : lines.length - (lines.at(-1) === '' ? 1 : 0)
  const held = lines.slice(start + 1, end)
  const prose = held
    .filter((line) => !BULLET.test(line.trim()))
    .join('\n')
    .trim()
  return { start, end, entries: listEntries(held), prose }
}
