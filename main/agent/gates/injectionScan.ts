import { INJECTION_RULES } from './taintRules.ts'

export interface InjectionFinding {
  rule: string
  label: string
  /** From 1. */
  line: number
  excerpt: string
}

const MAX_FINDINGS = 40
const EXCERPT_CHARS = 140

/** Planted instructions in a text, by rule and then by line. */
export function scanUntrustedText(text: string): InjectionFinding[] {
  const lines = text.split('\n')
  const findings: InjectionFinding[] = []
  for (const { rule, pattern, label } of INJECTION_RULES) {
    for (const [index, line] of lines.entries()) {
      if (!pattern.test(line)) continue
      findings.push({ rule, label, line: index + 1, excerpt: line.trim().slice(0, EXCERPT_CHARS) })
      if (findings.length === MAX_FINDINGS) return findings
    }
  }
  return findings
}

const REPOSITORY_TEXTS = [
  'readme.md',
  'contributing.md',
  'security.md',
  'agents.md',
  'claude.md',
  '.github/issue_template',
]

/** Whether a file of a project is written for readers, and so the place where an outsider plants a text. */
export function isRepoScanTarget(relativePath: string): boolean {
  const path = relativePath.replaceAll('\\', '/').toLowerCase()
  if (REPOSITORY_TEXTS.some((name) => path === name || path.endsWith(`/${name}`))) return true
  return path.endsWith('.md') && (path.startsWith('docs/') || path.startsWith('.github/'))
}
