import { extname } from 'node:path'
import { OPS, type Operator } from './operators.ts'
import { lineInSpans, type Span } from './spans.ts'

/** One fault that is to be planted, and how the line reads before and after. */
export interface MutationPlan extends Pick<Operator, 'severity'> {
  file: string
  /** From 1. */
  lineNo: number
  before: string
  after: string
  op: Operator['id']
  strategy: string
}

export interface Candidate {
  file: string
  content: string
}

const MAX_PER_FILE = 6

/** What is to be tried, in order: each file has its turn before the first has its second. */
export function assembleMutationPlans(
  candidates: readonly Candidate[],
  spans: ReadonlyMap<string, readonly Span[]>,
  max: number,
): MutationPlan[] {
  const ofFiles = candidates.map((candidate) => plansOf(candidate, spans.get(candidate.file)))
  const rounds = Array.from({ length: MAX_PER_FILE }, (_, round) =>
    ofFiles.flatMap((plans) => plans[round] ?? []),
  )
  return rounds.flat().slice(0, max)
}

function plansOf({ file, content }: Candidate, spans: readonly Span[] | undefined): MutationPlan[] {
  const plans: MutationPlan[] = []
  for (const [index, line] of content.split('\n').entries()) {
    if (plans.length >= MAX_PER_FILE) break
    if (lineInSpans(index + 1, spans)) plans.push(...planMutationsForLine(file, index + 1, line))
  }
  return plans.slice(0, MAX_PER_FILE)
}

export function planMutationsForLine(file: string, lineNo: number, line: string): MutationPlan[] {
  if (!isEligibleMutationLine(line)) return []
  const isPython = extname(file).toLowerCase() === '.py'
  return OPS.flatMap(({ id: op, severity, apply, describe }) => {
    const after = apply(line, isPython)
    if (after === null || after === line) return []
    return [{ file, lineNo, before: line, after, op, strategy: describe(line, isPython), severity }]
  })
}

const MAX_LINE = 300
const COMMENT = /^(?:\/\/|#|\/\*|\*)/
const DECLARATION = /^(?:import|from|require|package|using|export\s+(?:type|interface)\b)/

/** Whether a fault in this line could change what the program does. */
function isEligibleMutationLine(line: string): boolean {
  const code = line.trim()
  return code !== '' && code.length <= MAX_LINE && !COMMENT.test(code) && !DECLARATION.test(code)
}
