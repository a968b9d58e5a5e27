import { isAbsolute, relative } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import {
  detectProjectTestCommand,
  type ProjectTests,
  type TestRunner,
} from '../../../services/projectTests.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { parseTestOutput } from '../../gates/testOutput.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { embedPattern, sanitizePatternArg } from '../../toolkit/quoting.ts'
import { approveAndRunCaptured } from '../shell/approveAndRun.ts'

const TEST_TIMEOUT_MS = 120_000
const TEST_INTERNAL_OUTPUT_CAP = 200_000
const TEST_OUTPUT_CAP = 6000
const TEST_NAMES_CAP = 12
const TEST_REFS_CAP = 8

/** Runs the project's tests, or those of a name, and says what failed and where. */
export async function testRun(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const tests = await detectProjectTestCommand(ctx.workspace)
  if (!tests)
    return coreFail(
      'test_run',
      'no test command found: looked for the scripts "test:unit" and "test" of package.json, a vitest or jest configuration, pytest settings or Python test files, Cargo.toml, go.mod, and a Makefile with a target "test"',
      'add a test script, or run the tests with run_command',
    )

  const pattern = asString(args.pattern).trim()
  const filter = filterOf(tests, pattern)
  const command = tests.command + filter
  const run = await approveAndRunCaptured(command, ctx, {
    title: 'Run tests',
    timeoutMs: TEST_TIMEOUT_MS,
    maxOutput: TEST_INTERNAL_OUTPUT_CAP,
  })
  if ('ok' in run) return run

  const output = stripVTControlCharacters(run.output)
  const { exitCode, durationMs } = run
  if (exitCode === 0 && filter && ranNothing(output))
    return coreFail(
      'test_run',
      `no test has a name that fits "${pattern}", so nothing was tested`,
      'pass a part of a test\'s name as it stands in its file, or omit "pattern"',
      output.slice(-TEST_OUTPUT_CAP),
    )
  const phase = exitCode !== 0 ? 'red' : filter ? 'green' : 'after'
  getRunGates(ctx.sessionId)?.recordTestRun(phase, { command, exitCode, output, durationMs })

  const report = [
    `Tests ${exitCode === 0 ? 'PASSED' : 'FAILED'} (exit code ${exitCode}): ${command}`,
    ...(pattern && !filter
      ? [`No filter is known for this runner: all tests ran, not only "${pattern}".`]
      : []),
    ...(exitCode === 0 ? [] : failuresIn(output, ctx.workspace)),
    '',
    output.slice(-TEST_OUTPUT_CAP),
  ].join('\n')
  return exitCode === 0 ? ok(report) : fail(report)
}

/** The option by which each runner takes the name of a test. */
const FILTERS: Partial<Record<TestRunner, string>> = {
  vitest: ' -t ',
  jest: ' -t ',
  mocha: ' --grep ',
  node: ' --test-name-pattern ',
  pytest: ' -k ',
  go: ' -run ',
  cargo: ' ',
}

/** What has to stand behind the command, so that only the tests of this name run; empty when that can't be said. */
export function filterOf({ command, runner }: ProjectTests, asked: string): string {
  const option = runner && FILTERS[runner]
  // Names are found by any part of them, and one that begins with a hyphen would be read as an option.
  const pattern = sanitizePatternArg(asked).replace(/^[-\s]+/, '')
  if (!option || !pattern) return ''
  const name = runner === 'pytest' ? pytestExpression(pattern) : pattern
  return (command.startsWith('npm run ') ? ' --' : '') + option + embedPattern(name)
}

/** Python's names have no blanks: several words are several conditions. */
const pytestExpression = (pattern: string): string =>
  /\b(?:and|or|not)\b/.test(pattern) ? pattern : pattern.replace(/\s+/g, ' and ')

/** Runners that find no such test are content with that. */
const ranNothing = (output: string): boolean =>
  /\b0 pass(?:ed|ing)\b|\bpass 0\b|\b\d+ skipped\b|no tests to run/.test(output) &&
  !/\b[1-9]\d* pass(?:ed|ing)\b|\bpass [1-9]|^ok\s+\S+\s+[\d.]+s$/m.test(output)

function failuresIn(output: string, workspace: string): string[] {
  const names = parseTestOutput(output).failed.slice(0, TEST_NAMES_CAP)
  const places = placesIn(output, workspace)
  if (names.length + places.length === 0) return []
  return ['', 'FAILURES:', ...names.map((name) => `- ${name}`), ...places.map((place) => `  at ${place}`)]
}

const PLACE = /(?:file:\/\/|(?<![\w:./\\-]))((?:[a-z]:)?[\w@./\\-]+\.[a-z]{1,5})(?:", line |:)(\d+)/gi

/** The lines of the project's own files that the output names, each once. */
export function placesIn(output: string, workspace: string): string[] {
  const places = new Set<string>()
  for (const [, file = '', line] of output.matchAll(PLACE)) {
    const path = isAbsolute(file) ? relative(workspace, file) : file.replace(/^\.[\\/]/, '')
    const isOwn = !path.startsWith('..') && !isAbsolute(path) && !/(?:^|[\\/])node_modules[\\/]/.test(path)
    if (isOwn) places.add(`${path}:${line}`)
    if (places.size === TEST_REFS_CAP) break
  }
  return [...places]
}
