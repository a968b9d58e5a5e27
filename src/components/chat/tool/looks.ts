import { type Action, traitOf } from '../../../../shared/tools/traits.ts'

/** How a call shows in the chat. */
export interface Look {
  /** Latin in every language. */
  verb: string
  /** The colour of the card. Neighbours of one tone are counted together. */
  tone: 'read' | 'browse' | 'create' | 'edit' | 'run' | 'plan' | 'mcp'
}

const LOOKS: Record<Action, Look> = {
  read: { verb: 'READ', tone: 'read' },
  search: { verb: 'SEARCH', tone: 'read' },
  browse: { verb: 'BROWSER', tone: 'browse' },
  create: { verb: 'CREATE', tone: 'create' },
  edit: { verb: 'EDIT', tone: 'edit' },
  move: { verb: 'MOVE', tone: 'edit' },
  delete: { verb: 'DELETE', tone: 'edit' },
  run: { verb: 'RUN', tone: 'run' },
  test: { verb: 'RUN', tone: 'run' },
  plan: { verb: 'PLAN', tone: 'plan' },
  mcp: { verb: 'MCP', tone: 'mcp' },
}

export const lookOf = (tool: string): Look => LOOKS[traitOf(tool).does]
