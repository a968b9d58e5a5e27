/** Test runners that take paths, and what stands before the first. */
const RUNNERS: readonly [runner: RegExp, before: string][] = [
  [/^\s*(?:(?:npx|yarn|pnpm|bunx?)\s+)?(?:jest|vitest)(?=\s|$)/, ' '],
  [/^\s*node\s+--test(?=\s|$)/, ' '],
  [/^\s*(?:python3?\s+-m\s+)?pytest(?=\s|$)/, ' '],
  // The script behind the name gets only what follows two hyphens.
  [/^\s*(?:npm\s+(?:run\s+)?test|(?:yarn|pnpm|bun)\s+test)(?=\s|$)/, ' -- '],
]

const NAMES_TEST_FILES =
  /\.(?:test|spec)\.[cm]?[jt]sx?\b|\b__tests__[/\\]|(?:^|[/\\])tests?[/\\]|\btest_[\w.-]+\.py\b|_test\.py\b/i

/** The project's test command for these test files alone; null when its runner can't be told. */
export function buildNarrowedCommand(command: string, tests: readonly string[]): string | null {
  const whole = command.trim()
  const links = linksOf(whole).flatMap((link) => {
    const before = RUNNERS.find(([runner]) => runner.test(link.text))?.[1]
    return before ? [{ ...link, before }] : []
  })
  // A link that names test files was meant for just those.
  const link = links.findLast(({ text }) => !NAMES_TEST_FILES.test(text)) ?? links.at(-1)
  if (!link || tests.length === 0) return null
  const rest = whole.slice(link.end).trimStart()
  const narrowed = whole.slice(0, link.end).trimEnd() + link.before + tests.map(quoted).join(' ')
  return rest ? `${narrowed} ${rest}` : narrowed
}

/** The commands of a chain, each with the place where it ends. What stands in quotes parts nothing. */
function linksOf(command: string): { text: string; end: number }[] {
  const links = []
  let start = 0
  for (const { 0: mark, index } of command.matchAll(/"(?:\\.|[^"\\])*"|'[^']*'|&&|[;|]|$/g)) {
    if (/^["']/.test(mark)) continue
    links.push({ text: command.slice(start, index), end: index })
    start = index + mark.length
  }
  return links
}

/** The names of files come from the project: a shell must find nothing to run in them. */
function quoted(path: string): string {
  const name = path.replaceAll('"', '')
  return `"${process.platform === 'win32' ? name : name.replace(/[$`\\]/g, '\\$&')}"`
}
