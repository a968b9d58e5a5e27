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

/** The tools a run shows to its model: those of the profile that can be run. */
export function offeredToolDefs(servers: readonly McpServerWithTools[], profile: string): ToolDef[] {
  return getToolDefs(servers, profile).filter(({ name }) => name in EXECUTORS)
}
