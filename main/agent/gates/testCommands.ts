const RUNNERS =
  /(?:^|&&|;|\|)\s*(?:cd\s+\S+\s*&&\s*)?(?:npm\s+(?:test|run\s+test)|npx\s+(?:jest|vitest)|yarn\s+test|pnpm\s+test|vitest|jest|pytest|python3?\s+-m\s+(?:pytest|unittest)|cargo\s+test|go\s+test|mvn\s+test|gradle\s+test|node\s+--test|mocha)\b/i

const TEST_FILES =
  /\.(?:test|spec)\.[cm]?[jt]sx?\b|(?:^|[\s/])__tests__[/\\]|(?:^|[\s/])test_[\w.-]+\.py\b|_test\.py\b|\btests?[/\\][\w./\\-]+\.(?:py|js|ts)\b/i

/** Whether a command line runs a test runner, not merely names one. */
export const isTestCommand = (command: string): boolean => RUNNERS.test(command)

/** Whether a command names single test files rather than a whole suite. */
export const isNarrowTestCommand = (command: string): boolean => TEST_FILES.test(command)

/** The same command in one form: without a leading change of folder, in one case, with single blanks. */
export function normTestCommand(command: string): string {
  return command
    .replace(/^cd\s+\S+\s*&&\s*/i, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
}
