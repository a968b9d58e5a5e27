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

/** A row of the catalogue: a tool without its name, which is the key it stands under. */
export type ToolRow = Required<Pick<ToolDef, 'description' | 'parameters' | 'kind' | 'profile'>>
