import { readText } from '../../../services/files/readText.ts'
import { isPyTestFile, scanPyTestFile } from './pythonRules.ts'
import type { FakeTestFinding } from './rules.ts'
import { isJsTestFile, scanJsTestFile } from './scriptRules.ts'

export type { FakeTestFinding }

export interface FakeTestReport {
  /** Test files that were really read. */
  scanned: number
  findings: FakeTestFinding[]
  /** How many of them are grave. */
  high: number
  summary: string
}

const MAX_FILES = 30
const MAX_LINES = 1200

/**
 * Looks through the tests among these files for those that cannot fail, by fixed signs and without a model. Never
 * rejects: a file that cannot be read is not counted.
 */
export async function detectFakeTests({ files }: { files: readonly string[] }): Promise<FakeTestReport> {
  const swept = await Promise.all(files.slice(0, MAX_FILES).map(sweepFile))
  const found = swept.filter((each) => each !== null)
  const findings = found.flat()
  const high = findings.filter(({ severity }) => severity === 'high').length
  const summary =
    found.length === 0
      ? 'no test files among the touched files — nothing swept'
      : `${found.length} test file(s) swept: ${findings.length} finding(s), ${high} high-severity`
  return { scanned: found.length, findings, high, summary }
}

async function sweepFile(file: string): Promise<FakeTestFinding[] | null> {
  const scan = isJsTestFile(file) ? scanJsTestFile : isPyTestFile(file) ? scanPyTestFile : null
  const content = scan && (await readText(file).catch(() => null))
  if (!scan || !content) return null
  const lines = content.text.split('\n')
  const note = `test file has ${lines.length} lines — only the first ${MAX_LINES} were swept`
  return [
    ...(lines.length > MAX_LINES
      ? [{ file, line: 1, rule: 'too-large' as const, severity: 'warn' as const, note }]
      : []),
    ...scan(file, lines.slice(0, MAX_LINES).join('\n')),
  ]
}

const MAX_LISTED = 6

/** What the agent is told to mend; empty when nothing is grave. */
export function fakeTestDirective({ findings }: FakeTestReport): string {
  const listed = findings
    .filter(({ severity }) => severity === 'high')
    .slice(0, MAX_LISTED)
    .map(({ file, line, rule, note }) => `- ${file.split(/[/\\]/).at(-1)}:${line} [${rule}] ${note}`)
  if (listed.length === 0) return ''
  return `FAKE-TEST GATE: these tests are decorations, not tests — fix them with REAL assertions:\n${listed.join('\n')}`
}
