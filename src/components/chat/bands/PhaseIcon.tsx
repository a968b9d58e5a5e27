/*
 * Draws the sign of a run phase as a small line icon in the colour of the text around it.
 */
import type { RunPhase } from '../../../lib/run/phases.ts'

/**
 * Paths are laid out for the 12 by 12 view box and stroked, not filled. A new phase is a type
 * error until it has one.
 */
const DRAWINGS: Record<RunPhase, string> = {
  think: 'M6 1.5a4.5 4.5 0 1 0 0 9a4.5 4.5 0 1 0 0-9M6 4a2 2 0 1 0 0 4a2 2 0 1 0 0-4',
  work: 'M1.5 4V1.5H4M8 1.5h2.5V4M10.5 8v2.5H8M4 10.5H1.5V8M6 5.5v1',
  build: 'M6 1.5L10 8.5H2zM3.5 10.5h5',
  run: 'M2 3l3 3l-3 3M6.5 9.5h3.5',
  prove: 'M6 1.2l4 1.4v3.2c0 2.4-1.6 4.1-4 5c-2.4-.9-4-2.6-4-5V2.6zM4.2 6l1.3 1.3l2.4-2.6',
}

export function PhaseIcon({ phase, size = 12 }: { phase: RunPhase; size?: number }) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 12 12"
      fill="none"
      stroke="currentColor"
      strokeWidth="1"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      <path d={DRAWINGS[phase]} />
    </svg>
  )
}
