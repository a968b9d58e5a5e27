import type { McpServerWithTools } from '../../../shared/mcp.ts'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { defsForProfile } from '../../../shared/tools/profiles.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'
import { mcpToolDefs } from '../mcp/toolDefs.ts'
import { EXECUTORS } from './executors.ts'

/** Every tool there is: the catalogue in its order, then the tools of these servers. */
export function getToolDefs(servers: readonly McpServerWithTools[], profile = 'full'): ToolDef[] {
  return defsForProfile([...CORE_DEFS, ...mcpToolDefs(servers)], profile)
}

/**
 * The tools a run shows to its model: those of the profile that can be run. Every conversation is pruned, so every
 * model can have the results back.
 */
export function offeredToolDefs(servers: readonly McpServerWithTools[], profile: string): ToolDef[] {
  const shown = getToolDefs(servers, profile)
  const recall = CORE_DEFS.filter((def) => def.name === 'recall_result' && !shown.includes(def))
  return [...shown, ...recall].filter(({ kind, name }) => kind === 'mcp' || name in EXECUTORS)
}
