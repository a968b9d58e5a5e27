import { type Action, traitOf } from '../../../../shared/tools/traits.ts'
import type { RunPhase } from '../bands/runPhases.ts'

/** How a call shows in the chat. */
export interface Look {
  /** Latin in every language. */
  verb: string
  /** The colour of the card. Neighbours of one tone are counted together. */
  tone: 'read' | 'browse' | 'create' | 'edit' | 'run' | 'plan' | 'mcp'
  /** The band that it stands in. */
  phase: RunPhase
}

const LOOKS: Record<Action, Look> = {
  read: { verb: 'READ', tone: 'read', phase: 'work' },
  search: { verb: 'SEARCH', tone: 'read', phase: 'work' },
  browse: { verb: 'BROWSER', tone: 'browse', phase: 'work' },
  create: { verb: 'CREATE', tone: 'create', phase: 'build' },
  edit: { verb: 'EDIT', tone: 'edit', phase: 'build' },
  move: { verb: 'MOVE', tone: 'edit', phase: 'build' },
  delete: { verb: 'DELETE', tone: 'edit', phase: 'build' },
  run: { verb: 'RUN', tone: 'run', phase: 'run' },
  test: { verb: 'RUN', tone: 'run', phase: 'run' },
  plan: { verb: 'PLAN', tone: 'plan', phase: 'think' },
  mcp: { verb: 'MCP', tone: 'mcp', phase: 'work' },
}

export const lookOf = (tool: string): Look => LOOKS[traitOf(tool).does]
