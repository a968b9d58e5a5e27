/*
 * Turns a reviewer's answer into a bounded list of findings, and words the one-line summary of
 * such a list. JSON is tried first: the array is cut out of the answer and parsed, or its complete
 * records are salvaged if parsing fails. Only when that yields no usable finding is the answer
 * read line by line as prose. Both ways end in the same normalization, so severity, line and note
 * obey the same rules.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import type { ReviewFinding } from '../../../../shared/run/events.ts'

const MAX_FINDINGS = 40
const MAX_NOTE_CHARS = 400

const SEVERITIES = ['critical', 'major', 'minor', 'nit'] as const satisfies ReviewFinding['severity'][]

const severityOf = (word: string): ReviewFinding['severity'] =>
  SEVERITIES.find((each) => each === word.toLowerCase()) ?? 'minor'

/** What a reviewer has found: the list that it was asked for, or else the points of an answer in prose. */
export function parseReviewFindings(answer: string): ReviewFinding[] {
  const listed = listIn(answer).flatMap((item) => normalizeFinding(item) ?? [])
  const found = listed.length > 0 ? listed : answer.split('\n').flatMap((line) => findingIn(line) ?? [])
  return found.slice(0, MAX_FINDINGS)
}

const FENCED = /```(?:json)?\s*([\s\S]*?)```/i

function listIn(answer: string): unknown[] {
  const text = FENCED.exec(answer)?.[1] ?? answer
  const start = text.indexOf('[')
  if (start < 0) return []
  try {
    // Without a closing bracket lastIndexOf gives -1, so the slice is empty, JSON.parse throws and
    // the salvage of whole records takes over.
    const list: unknown = JSON.parse(text.slice(start, text.lastIndexOf(']') + 1))
    return Array.isArray(list) ? list : []
  } catch {
    return wholeRecords(text.slice(start))
  }
}

/**
 * Braces inside a quoted string count as text. Outside of strings none are allowed, so a record
 * that nests another is not matched as a whole.
 */
const RECORD = /\{(?:[^{}"]|"(?:[^"\\]|\\.)*")*\}/g

/** An answer that was cut off still holds what came before: without that, bad work would pass as clean. */
const wholeRecords = (text: string): unknown[] =>
  (text.match(RECORD) ?? []).flatMap((record) => {
    try {
      return [JSON.parse(record)]
    } catch {
      return []
    }
  })

function normalizeFinding(item: unknown): ReviewFinding | null {
  if (!isRecord(item)) return null
  const file = trimmedText(item.file)
  const note = typeof item.note === 'number' ? String(item.note) : trimmedText(item.note)
  if (!file || !note) return null
  // "12" becomes 12 and 3.7 becomes 3; a missing line, zero, a negative number or a word leaves
  // the field out of the finding.
  const line =
    typeof item.line === 'string' || typeof item.line === 'number' ? Math.floor(Number(item.line)) : 0
  return {
    severity: severityOf(String(item.severity ?? '')),
    file,
    ...(Number.isFinite(line) && line > 0 && { line }),
    note: note.slice(0, MAX_NOTE_CHARS),
  }
}

/**
 * The file must end in an extension, so "- critical something else" is no finding.
 */
const POINT =
  /^\s*(?:[-*•]|\d+\.)\s+\[?(critical|major|minor|nit)\]?\s*\*{0,2}\s*([\w./@\\-]+\.[a-z0-9]{1,8})(?::(\d+))?(.*)$/i

/** Reads "- [major] src/a.js:42 — never closed". */
function findingIn(text: string): ReviewFinding | null {
  const [, severity = '', file = '', line, rest = ''] = POINT.exec(text) ?? []
  if (!file) return null
  const note = rest.replace(/^[\s—–-]+/, '').trimEnd() || '(no note)'
  return normalizeFinding({ severity, file, line, note })
}

export function buildReviewSummary(findings: readonly ReviewFinding[]): string {
  if (findings.length === 0) return 'No issues found — the diff looks clean.'
  const counts = SEVERITIES.map((severity) => ({
    severity,
    count: findings.filter((finding) => finding.severity === severity).length,
  }))
  const parts = counts.filter(({ count }) => count > 0).map(({ severity, count }) => `${count} ${severity}`)
  return `${findings.length} finding${findings.length === 1 ? '' : 's'}: ${parts.join(', ')}.`
}
