/*
 * Looks for signs in the text of a script test file that its tests prove nothing, at three scales:
 * single lines, the bodies of test blocks, and the `expect()` calls of the whole file. Nothing is
 * parsed: patterns and indents decide. Blocks are counted from 0 and findings from 1, so one is
 * added when a block is reported.
 */
import { type FakeTestFinding, indentOf, type LineRule, sweepLines } from './rules.ts'

const JS_TEST_RE = /\.(?:test|spec)\.[cm]?[jt]sx?$|[/\\]__tests__[/\\]/i

export const isJsTestFile = (path: string): boolean => JS_TEST_RE.test(path)

/**
 * The patterns in `LINE_RULES` must stay without the `g` flag: `sweepLines` calls `exec` on the
 * same objects for line after line, and a remembered `lastIndex` would make it miss matches.
 */
const SKIP_RE = /\b(?:it|test|describe)\.(?:skip|todo)\b|\bxit\s*\(|\bxdescribe\s*\(|\bfdescribe\s*\(/
const TAUTOLOGY_RE = /\bexpect\(\s*(true|false|null|undefined|0|1)\s*\)/i
/**
 * `\1` asks for the same quote mark and `\2` for the same text, so `'a'` against `"a"` isn't
 * matched.
 */
const LITERAL_TAUTOLOGY_RE =
  /\bexpect\(\s*(['"`])([^'"`\n]{1,40})\1\s*\)\s*\.\s*(?:toBe|toEqual|toStrictEqual)\s*\(\s*\1\2\1\s*\)/
/**
 * Only names and dotted paths fit. Calls are left out, since `next()` can give another value the
 * second time.
 */
const SELF_TAUTOLOGY_RE = /\bexpect\(\s*(\w[\w.]*)\s*\)\s*\.\s*(?:toBe|toEqual|toStrictEqual)\s*\(\s*\1\s*\)/
const EMPTY_CATCH_RE = /catch\s*(?:\([^)]*\))?\s*\{\s*\}|catch\s*\{\s*\/\*[^*]*\*\/\s*\}/

const LINE_RULES: readonly LineRule[] = [
  {
    pattern: SKIP_RE,
    rule: 'skipped-test',
    severity: 'high',
    note: 'skipped test — it covers nothing while it is skipped',
  },
  {
    pattern: TAUTOLOGY_RE,
    rule: 'tautology',
    severity: 'high',
    note: ([, literal]) => `expect(${literal}) — asserts a constant against nothing`,
  },
  {
    pattern: LITERAL_TAUTOLOGY_RE,
    rule: 'tautology',
    severity: 'high',
    note: 'expect(literal).toBe(same literal) — always true',
  },
  {
    pattern: SELF_TAUTOLOGY_RE,
    rule: 'tautology',
    severity: 'high',
    note: 'expect(x).toBe(x) — the value is compared with itself',
  },
  {
    pattern: EMPTY_CATCH_RE,
    rule: 'swallowed-error',
    severity: 'medium',
    note: 'empty catch block — failures inside are silently ignored',
  },
]

export function scanJsTestFile(file: string, content: string): FakeTestFinding[] {
  const lines = content.split('\n')
  return [
    ...sweepLines(file, lines, LINE_RULES),
    ...jsTestBlocks(lines)
      .filter(({ startLine, endLine }) => provesNothing(lines.slice(startLine + 1, endLine).join('\n')))
      .map(({ startLine }) => ({
        file,
        line: startLine + 1,
        rule: 'no-assertions' as const,
        severity: 'high' as const,
        note: 'test body has NO assertion — it cannot fail, so it proves nothing',
      })),
    ...mockOnly(file, content),
  ]
}

/**
 * One such word anywhere in the body is enough to clear the test.
 */
const ASSERT_TOKENS_RE =
  /\b(?:expect|assert|should|t\.(?:is|equal|deepEqual|ok)|assert\.)\b|\btoEqual\b|\btoBe\b|\btoBeTrue\b|\btoBeFalse\b|\bassertEqual\b|\bassertTrue\b|\bdeepStrictEqual\b|assert\s*\(/i

/**
 * An empty body isn't reported.
 */
const provesNothing = (body: string): boolean => body.trim() !== '' && !ASSERT_TOKENS_RE.test(body)

const MAX_BLOCKS = 60
const MAX_BLOCK_LINES = 79

/** Where tests begin and end, from 0. The end is told by its indent, as formatters set it. */
function jsTestBlocks(lines: readonly string[]): { startLine: number; endLine: number }[] {
  const blocks = []
  for (const [startLine, line] of lines.entries()) {
    if (!/^\s*(?:it|test)\s*\(/.test(line)) continue
    const following = lines.slice(startLine + 1, startLine + 1 + MAX_BLOCK_LINES)
    const length = following.findIndex(
      (each) => /^\s*\}\);?\s*$/.test(each) && indentOf(each) <= indentOf(line),
    )
    // A test whose closing isn't found is left out, not judged by half of its body.
    if (length >= 0) blocks.push({ startLine, endLine: startLine + 1 + length })
    if (blocks.length === MAX_BLOCKS) break
  }
  return blocks
}

const MOCKISH_RE = /(?:mock|stub|spy|fake)/i
const MIN_TARGETS = 3

function mockOnly(file: string, content: string): FakeTestFinding[] {
  const targets = [...content.matchAll(/\bexpect\(\s*([^()\n]{1,80})\s*\)/g)].map(([, target = '']) => target)
  // A single target without a mock's name withdraws the finding, and so does having fewer than
  // three targets.
  if (targets.length < MIN_TARGETS || !targets.every((target) => MOCKISH_RE.test(target))) return []
  const note = `all ${targets.length} expect() calls target mocks/spies only — behavior is never verified against real results`
  return [{ file, line: 1, rule: 'mock-only', severity: 'warn', note }]
}
