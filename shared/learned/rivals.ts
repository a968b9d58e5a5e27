import type { MCPServerConfig } from '../mcp.ts'

/** Where another coding agent keeps its skills. */
export interface RivalSkillSource {
  id: string
  label: string
  root: string
  /** 0 also when there is no such folder. */
  count: number
}

export interface RivalImportResult {
  imported: number
  failed: number
}

/** MCP servers that another agent knows. They come switched off. */
export interface RivalMcpGroup {
  source: string
  servers: MCPServerConfig[]
}
