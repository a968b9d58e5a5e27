export type ToolKind = 'fs' | 'exec' | 'meta' | 'mcp'
export type DefinitionProfile = 'core' | 'workflow' | 'web' | 'desktop' | 'advanced'

export interface JsonSchema {
  type?: string
  description?: string
  enum?: readonly (string | number)[]
  properties?: Record<string, JsonSchema>
  required?: readonly string[]
  items?: JsonSchema
  additionalProperties?: boolean | JsonSchema
  [keyword: string]: unknown
}

/** One tool as the model sees it. */
export interface ToolDef {
  name: string
  description: string
  parameters: JsonSchema
  kind: ToolKind
  profile?: DefinitionProfile
  /** Set on the tools of an MCP server: where a call goes, and under which name. */
  mcpServerName?: string
  mcpToolName?: string
}

/** The schema of an argument object that takes these properties and no others. */
export function obj(properties: Record<string, JsonSchema>, required: readonly string[] = []): JsonSchema {
  return { type: 'object', properties, required, additionalProperties: false }
}
