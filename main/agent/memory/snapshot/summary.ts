import { MAX_STORED_FACTS } from './record.ts'

/** What the summary of a folded conversation tells, by its headings. */
export const factsOfSummary = (summary: string) => ({
  goals: sectionBullets(summary, ['goal', 'constraint']),
  decisions: sectionBullets(summary, ['decision', 'current state']),
  files: [...sectionBullets(summary, ['file']).map(pathFromBullet), ...extractFilePaths(summary)],
  pending: sectionBullets(summary, ['next step', 'open question', 'blocker', 'pending']),
})

/** The entries below the headings that hold one of these words. */
function sectionBullets(summary: string, words: readonly string[]): string[] {
  let isWanted = false
  const bullets: string[] = []
  for (const line of summary.split('\n').map((each) => each.trim())) {
    const title = /^##\s+(.+)/.exec(line)?.[1]?.toLowerCase()
    if (title) isWanted = words.some((word) => title.includes(word))
    const bullet = isWanted && !title && /^(?:[-*]|\d+[.)])\s+(.+)/.exec(line)?.[1]
    if (bullet) bullets.push(bullet)
  }
  return bullets
}

/** The path of "`src/a.ts` — what was done there". */
function pathFromBullet(line: string): string {
  const [path = ''] = line.split(/\s[—–-]\s/, 1)
  return path.trim().replace(/^`|`$/g, '').trim()
}

const PATH =
  /(?:[A-Za-z]:[\\/])?[\w.\-+/\\]+\.(?:tsx|ts|jsx|json|js|mjs|cjs|md|py|go|rs|java|css|scss|html|yaml|yml|toml|sql|sh|txt)(?::\d+)?/g

/** Every path in a text, as it stands there. */
export function extractFilePaths(text: string): string[] {
  // Each run of such characters is looked at once: a long one without an ending would be tried from each of its places.
  const runs = text.match(/[\w.\-+/\\:]+/g) ?? []
  const paths = runs
    .filter((run) => run.length <= 400)
    .flatMap((run) => run.match(PATH) ?? [])
    .map((path) => path.replaceAll('\\', '/').replace(/^\.\//, ''))
    .filter(({ length }) => length >= 4 && length <= 200)
  return [...new Set(paths)].slice(0, MAX_STORED_FACTS)
}
