const RUNNERS =
  /(?:^|&&|;|\|)\s*(?:cd\s+\S+\s*&&\s*)?(?:npm\s+(?:test|run\s+test)|npx\s+(?:jest|vitest)|yarn\s+test|pnpm\s+test|vitest|jest|pytest|python3?\s+-m\s+(?:pytest|unittest)|cargo\s+test|go\s+test|mvn\s+test|gradle\s+test|node\s+--test|mocha)\b/i

const TEST_FILES =
  /\.(?:test|spec)\.[cm]?[jt]sx?\b|(?:^|[\s/])__tests__[/\\]|(?:^|[\s/])test_[\w.-]+\.py\b|_test\.py\b|\btests?[/\\][\w./\\-]+\.(?:py|js|ts)\b/i

/** Whether a command line runs a test runner, not merely names one. */
export const isTestCommand = (command: string): boolean => RUNNERS.test(command)

/** Whether a command names single test files rather than a whole suite. */
export const isNarrowTestCommand = (command: string): boolean => TEST_FILES.test(command)

/** What of a command line runs the tests, in its folder: `cd app && npm ci && npm test 2>&1 | tail` has four commands. */
export function testPartOf(command: string): string {
  const folder = CHANGE_OF_FOLDER.exec(command)?.[0] ?? ''
  const part = command.match(LINK)?.find(isTestCommand)
  return part ? folder + part.replace(REDIRECTS, '').trim() : command.trim()
}

const CHANGE_OF_FOLDER = /^\s*cd\s+\S+\s*&&\s*/i
/** One command of a chain. What stands in quotes parts nothing. */
const LINK = /(?:"(?:\\.|[^"\\])*"|'[^']*'|[^;|&\n"']|(?<!&)&(?!&))+/g
const REDIRECTS = /(?:\s+(?:\d|&)?>>?\s*(?:&\d|\S+))+\s*$/

/** The same tests in one form, however they were called. */
export const normTestCommand = (command: string): string =>
  testPartOf(command)
    .replace(CHANGE_OF_FOLDER, '')
    .replace(/\s+/g, ' ')
    .toLowerCase()
    .replace(/^npm run test(?![\w:-])/, 'npm test')

/** Whether a run was that of the command, or of some of its tests. */
export const isRunOf = (run: string, command: string): boolean => {
  const [ran, whole] = [normTestCommand(run), normTestCommand(command)]
  return ran === whole || (ran.startsWith(`${whole} `) && isNarrowTestCommand(ran))
}
