import type { ToolDef } from '../../../shared/tools/types.ts'
import type { ToolArgs, ToolContext, ToolExecutor, ToolOutcome } from '../toolkit/context.ts'
import { discoveryTools } from './discovery.ts'
import { fileTools } from './files/index.ts'
import { shellTools } from './shell/index.ts'

/**
 * What runs behind each name of the catalogue. Every folder of tools exports one record from its
 * `index.ts`; adding a folder is one line here.
 */
export const EXECUTORS: Readonly<Record<string, ToolExecutor>> = {
  ...discoveryTools,
  ...fileTools,
  ...shellTools,
}

type McpExecutor = (def: ToolDef, args: ToolArgs, ctx: ToolContext) => Promise<ToolOutcome>

/** Calls a tool of a connected server. While this is null, no run is offered the tools of its servers. */
export const runMcpTool: McpExecutor | null = null
