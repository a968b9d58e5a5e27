/*
 * Pins which files count as tests, what each scanner reports for a given text, and how the sweep
 * sums up files on disk. The two tables feed text straight to the scanners, so they need no files,
 * and compare only lines and rules. The last test goes the whole way from paths through reading
 * and scanning to the directive.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { isPyTestFile, scanPyTestFile } from './pythonRules.ts'
import { isJsTestFile, scanJsTestFile } from './scriptRules.ts'
import { detectFakeTests, fakeTestDirective } from './sweep.ts'

// Letter case doesn't matter, and whatever lies in `__tests__` counts, even JSON. `src/test.ts`
// has no dot before `test`, and `latest.py` has no underscore, so neither is taken.
test.each([
  ['src/a.test.ts', 'script'],
  ['src/A.SPEC.mjs', 'script'],
  ['src/__tests__/fixture.json', 'script'],
  ['tests/test_price.py', 'python'],
  ['price_test.py', 'python'],
  ['conftest.py', 'python'],
  ['tests/conftest.py', 'none'],
  ['src/test.ts', 'none'],
  ['latest.py', 'none'],
])('%s is a test file: %s', (path, kind) => {
  expect(isJsTestFile(path) ? 'script' : isPyTestFile(path) ? 'python' : 'none').toBe(kind)
})

/**
 * Severity and wording are dropped here, so a note can be reworded without touching the tables.
 */
const rules = (findings: { rule: string; line: number }[]) =>
  findings.map(({ rule, line }) => `${line} ${rule}`)

// `expect(true).toBe(true)` meets two patterns, the constant one and the one for equal sides,
// hence two findings. With 79 lines of `log()` the closing line is the 80th below the opening, out
// of reach, so no block is formed. One target without a mock's name, `total`, is enough to
// withdraw `mock-only`.
test.each<[string, string[]]>([
  ['expect(true).toBe(true)', ['1 tautology', '1 tautology']],
  ['expect(result).toBe(result)', ['1 tautology']],
  ["expect('a').toEqual('a')", ['1 tautology']],
  ['expect(price(1)).toBe(10)', []],
  ['describe.skip("x", () => {', ['1 skipped-test']],
  ['it.only("x", () => {', []],
  ['try { run() } catch (e) {}', ['1 swallowed-error']],
  ['test("x", () => {\n  console.log(1)\n})', ['1 no-assertions']],
  ['test("x", () => {\n})', []],
  ['test("x", () => {\n  expect(price(1)).toBe(10)\n})', []],
  [`test("x", () => {${'\n  log()'.repeat(79)}\n})`, []],
  ['expect(mockFetch)\nexpect(fakeClock)\nexpect(spyLogger)', ['1 mock-only']],
  ['expect(mockFetch)\nexpect(fakeClock)\nexpect(spyLogger)\nexpect(total)', []],
])('script %j', (content, found) => {
  expect(rules(scanJsTestFile('a.test.js', content))).toEqual(found)
})

test.each<[string, string[]]>([
  ['    assert True', ['1 tautology']],
  ['assert value == value', ['1 tautology']],
  ['assert value == values', []],
  ['self.assertEqual(True, True)', ['1 tautology']],
  ['@pytest.mark.skip(reason="x")', ['1 skipped-test']],
  ['@pytest.mark.skipif(x)', []],
  ['except ValueError: pass', ['1 swallowed-error']],
  ['except ValueError:\n\n    pass', ['1 swallowed-error']],
  ['except ValueError:\n    log()\n    pass', []],
  ['def test_a():\n    """Only words."""\nassert x', ['1 no-assertions']],
  ['def test_a():\n\n    assert price(1) == 10', []],
])('python %j', (content, found) => {
  expect(rules(scanPyTestFile('test_a.py', content))).toEqual(found)
})

test('of the files only tests that can be read are swept, and only their beginning', async () => {
  const folder = tempFolder()
  const long = join(folder, 'long.test.js')
  const plain = join(folder, 'plain.js')
  writeFileSync(long, `it.todo('x')${'\n'.repeat(1200)}it.todo('y')`)
  writeFileSync(plain, `it.todo('x')`)
  const report = await detectFakeTests({ files: [long, plain, join(folder, 'gone.test.js')] })
  expect(rules(report.findings)).toEqual(['1 too-large', '1 skipped-test'])
  expect(report.summary).toBe('1 test file(s) swept: 2 finding(s), 1 high-severity')
  expect(fakeTestDirective(report)).toMatch(
    /^FAKE-TEST GATE: .*\n- long\.test\.js:1 \[skipped-test\] [^\n]*$/,
  )

  const none = await detectFakeTests({ files: [plain] })
  expect(none).toMatchObject({ scanned: 0, summary: 'no test files among the touched files — nothing swept' })
  expect(fakeTestDirective(none)).toBe('')
})
