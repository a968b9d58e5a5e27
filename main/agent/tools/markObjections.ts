import { getRunGates } from '../gates/runGates.ts'
import type { TaintKind } from '../gates/taint.ts'
import { objectionsTo } from '../memory/learnable.ts'

/** Notes a text of the user's own surroundings that speaks to the model: somebody else may have written it. */
export function markObjections(
  sessionId: string,
  { kind, origin, where }: { kind: TaintKind; origin: string; where: string },
  text: string,
): void {
  const findings = objectionsTo(text)
  if (findings.length === 0) return
  const note = `${findings.length} injection pattern(s) in ${where}`
  getRunGates(sessionId)?.taint.mark(
    kind,
    origin,
    note,
    findings.map(({ rule }) => rule),
  )
}
