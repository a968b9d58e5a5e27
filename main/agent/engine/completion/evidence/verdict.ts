/*
 * Maps the votes on a run to one verdict through an ordered list of rules.
 */
import type { ProofVerdict } from '../../../gates/falseDone.ts'
import type { ProofGates } from '../../../gates/proof/package.ts'

interface Votes extends ProofGates {
  /** The run has written a file or run a command. */
  hasActed: boolean
}

/** The first that fits holds. */
const RULES: readonly (readonly [verdict: ProofVerdict, fits: (votes: Votes) => boolean])[] = [
  ['unproven', ({ hasActed }) => !hasActed],
  ['failed', ({ regressions, mutationGate }) => regressions === 'present' || mutationGate === 'survivors'],
  ['unproven', ({ redGreen, mutationGate }) => redGreen === 'missing' && mutationGate === 'not-run'],
  [
    'proven',
    ({ redGreen, mutationGate, fakeTests }) =>
      mutationGate === 'killed-enough' && redGreen === 'ok' && fakeTests !== 'findings',
  ],
]

/**
 * Order matters: a present regression gives "failed" even where the votes for "proven" all fit.
 * Votes that match no rule, such as "strong-small" with a good red-green, end as "partial".
 */
export const verdictOf = (votes: Votes): ProofVerdict =>
  RULES.find(([, fits]) => fits(votes))?.[0] ?? 'partial'
