import { basename } from 'node:path'

export type DebugKind = 'python' | 'node'

export interface DebugPosition {
  file: string
  line: number
  column: number
  frameName: string
}

export interface DebugVariable {
  name: string
  value: string
  type: string | undefined
  variablesReference: number
}

export interface EvidenceStop {
  at: number
  position: DebugPosition
  variables: DebugVariable[]
  /** Only where expressions were watched. */
  evaluated?: { expr: string; result: string }[]
}

/** What a session has seen: every stop that a step has reached. */
export interface DebugEvidence {
  startedAt: number
  adapter: DebugKind
  program: string
  stops: EvidenceStop[]
  /** One for each file whose breakpoints were not taken. */
  breakErrors: string[]
  endedAt?: number
  outcome?: string
}

const SHOWN_STOPS = 5
const SHOWN_VARIABLES = 4
const MAX_SUMMARY = 1500

/** What the stops say, in a few lines; null when there were none. */
export function summaryOf({ adapter, program, stops, breakErrors }: DebugEvidence): string | null {
  const [first] = stops
  if (!first) return null
  const { file, line, frameName } = first.position
  return [
    `ROOT-CAUSE EVIDENCE (debugger, ${adapter}): program ${basename(program)}, ${stops.length} stopped state(s) recorded.`,
    `First stop: ${file}:${line} in ${frameName}`,
    ...stops.slice(0, SHOWN_STOPS).map(stopLine),
    ...(breakErrors.length > 0 ? [`Breakpoint issues: ${breakErrors.join('; ')}`] : []),
  ]
    .join('\n')
    .slice(0, MAX_SUMMARY)
}

function stopLine({ position, variables }: EvidenceStop): string {
  const values = variables.slice(0, SHOWN_VARIABLES).map(({ name, value }) => `${name}=${value}`)
  return [`  • ${basename(position.file)}:${position.line}`, ...values].join(' ')
}
