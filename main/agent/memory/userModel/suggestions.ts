import type { DnaPattern, UserDNA } from '../../../../shared/learned/userModel.ts'

const MATURE = 3

/** Until the next start. */
const dismissed = new Set<string>()

/** The workflow that is seen most and most certainly, when one is worth a skill. */
export function matureWorkflow({ patterns }: UserDNA): DnaPattern | undefined {
  const weight = ({ count, confidence }: DnaPattern) => count * confidence
  return patterns
    .filter(({ id, kind, count }) => kind === 'workflow' && count >= MATURE && !isSuggestionDismissed(id))
    .sort((a, b) => weight(b) - weight(a))[0]
}

export function dismissSuggestion(patternId: string): void {
  if (patternId.trim()) dismissed.add(patternId.trim())
}

const isSuggestionDismissed = (patternId: string): boolean => dismissed.has(patternId)
