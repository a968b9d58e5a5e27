/*
 * Looks for signs in the text of a Python test file that its tests prove nothing. The text is
 * split once, and three passes go over the same lines: the one-line rules, then `except` blocks,
 * then test functions. The last two start at one line and look at those below it. Findings
 * therefore stand in the order of the passes, not of the lines.
 */
import { type FakeTestFinding, indentOf, type LineRule, sweepLines } from './rules.ts'

/**
 * A folder may stand before `test_*.py` and `*_test.py`, but `conftest.py` has to be the whole
 * path.
 */
const PY_TEST_RE = /(?:^|[/\\])(?:test_[^/\\]*|[^/\\]*_test)\.py$|^conftest\.py$/i

export const isPyTestFile = (path: string): boolean => PY_TEST_RE.test(path)

const LINE_RULES: readonly LineRule[] = [
  {
    pattern: /@unittest\.skip|pytest\.mark\.skip\b/,
    rule: 'skipped-test',
    severity: 'high',
    note: 'skipped test decorator — covers nothing while skipped',
  },
  {
    pattern: /^\s*assert\s+(True|1|0)\s*$/,
    rule: 'tautology',
    severity: 'high',
    note: ([, literal]) =>
      `bare literal assert — always ${literal === '0' ? 'fails or is vacuous' : 'passes'}`,
  },
  {
    pattern: /assertEqual\(\s*(True|False)\s*,\s*\1\s*\)/,
    rule: 'tautology',
    severity: 'high',
    note: ([, constant]) => `assertEqual(${constant}, ${constant}) — always true`,
  },
  {
    pattern: /\bassert\s+(\w+)\s*==\s*\1\b/,
    rule: 'tautology',
    severity: 'high',
    note: ([, name]) => `assert ${name} == ${name} — the value is compared with itself`,
    isWhole: true,
  },
]

export function scanPyTestFile(file: string, content: string): FakeTestFinding[] {
  const lines = content.split('\n')
  return [
    ...sweepLines(file, lines, LINE_RULES),
    ...lines.flatMap((_, index) => swallowedError(file, lines, index)),
    ...lines.flatMap((_, index) => assertless(file, lines, index)),
  ]
}

/** An `except` whose body does nothing, on the same line or below. */
function swallowedError(file: string, lines: readonly string[], index: number): FakeTestFinding[] {
  const line = lines[index]?.trim() ?? ''
  if (!/^except\b[^:]*:\s*(?:pass|\.\.\.)?\s*$/.test(line)) return []
  // A line that ends with the colon has its body below: the first line with text among the next
  // three decides. Otherwise the pattern above has already found `pass` or `...` on the line
  // itself.
  const body = line.endsWith(':') ? lines.slice(index + 1, index + 4).find((each) => each.trim()) : 'pass'
  if (!/^(?:pass|\.\.\.)$/.test(body?.trim() ?? '')) return []
  const note = 'except … : pass — the failure is silently swallowed'
  return [{ file, line: index + 1, rule: 'swallowed-error', severity: 'medium', note }]
}

const MAX_BODY_LINES = 120

/** A test function that can't fail. */
function assertless(file: string, lines: readonly string[], index: number): FakeTestFinding[] {
  const line = lines[index] ?? ''
  const name = /^\s*def\s+(test_\w+)\s*\(/.exec(line)?.[1]
  if (!name) return []
  const following = lines.slice(index + 1, index + 1 + MAX_BODY_LINES)
  // The body ends at the first line with text that is indented no deeper than the `def`, sought
  // from the second line on. For a docstring followed by an unindented `assert x`, `end` is 1, so
  // that assert isn't counted as the test's own.
  const end = following.findIndex(
    (each, at) => at > 0 && each.trim() !== '' && indentOf(each) <= indentOf(line),
  )
  const body = following.slice(0, end < 0 ? undefined : end).join('\n')
  // Searching for the bare word lets `self.assertEqual(...)` count as well.
  if (body.trim() === '' || body.includes('assert')) return []
  const note = `test ${name} has NO assert — it cannot fail, so it proves nothing`
  return [{ file, line: index + 1, rule: 'no-assertions', severity: 'high', note }]
}
