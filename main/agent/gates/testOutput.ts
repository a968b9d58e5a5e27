import { stripVTControlCharacters } from 'node:util'

export interface ParsedTests {
  passed: string[]
  failed: string[]
  /** Whether the output showed single results or a count of them. */
  parseable: boolean
}

/** Each form of result line: what it names, and whether that passed. */
const RESULT_LINES: readonly { pattern: RegExp; passed: (mark: string) => boolean; isPath: boolean }[] = [
  {
    pattern: /^[^\S\n]*(PASS|FAIL)\s+([\w./\\-]+\.(?:test|spec)\.[cm]?[jt]sx?)\b/gim,
    passed: (mark) => /^pass$/i.test(mark),
    isPath: true,
  },
  {
    pattern: /^[^\S\n]*(PASSED|FAILED|ERROR)\s+([\w./\\:-]+::[\w:]+)\b/gim,
    passed: (mark) => /^passed$/i.test(mark),
    isPath: true,
  },
  {
    pattern: /^[^\S\n]*([✔✓✖✗×])[^\S\n]+(\S.{0,118}?\S)(?:[^\S\n]*\([\d.]+[^\S\n]*m?s\))?[^\S\n]*$/gm,
    passed: (mark) => mark === '✔' || mark === '✓',
    isPath: false,
  },
  {
    // What follows a "#" takes the result back: the test was skipped, or is not written yet.
    pattern: /^[^\S\n]*(ok|not ok) \d+ - (\S[^#\n]{0,118}?\S)[^\S\n]*$/gm,
    passed: (mark) => mark === 'ok',
    isPath: false,
  },
]

const SUMMARY = /\b\d+\s+(?:passing|failing|passed|failed)\b|\bTests:\s*\d+/i

/** The single results in the output of a test run. */
export function parseTestOutput(output: string): ParsedTests {
  // Commands run with colours on.
  const text = stripVTControlCharacters(output)
  const passed = new Set<string>()
  const failed = new Set<string>()
  for (const form of RESULT_LINES) {
    for (const [, mark = '', name = ''] of text.matchAll(form.pattern)) {
      const id = form.isPath ? name.replaceAll('\\', '/') : name.trim()
      ;(form.passed(mark) ? passed : failed).add(id)
    }
  }
  const parseable = passed.size > 0 || failed.size > 0 || SUMMARY.test(text)
  return { passed: [...passed], failed: [...failed], parseable }
}
