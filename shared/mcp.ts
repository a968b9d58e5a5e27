/** One MCP server as the settings keep it. Unknown members travel with the record unchanged. */
export interface MCPServerConfig {
  id: string
  name: string
  /** The program of a stdio server. */
  command?: string
  args?: string[]
  /** Often holds credentials: encrypted at rest, masked towards the page. */
  env?: Record<string, string>
  enabled?: boolean
  transport?: 'stdio' | 'http' | 'sse'
  url?: string
  /** Often holds credentials: encrypted at rest, masked towards the page. */
  headers?: Record<string, string>
  timeoutMs?: number
  autoReconnect?: true
  cwd?: string
  toolAllow?: string[]
  toolDeny?: string[]
  calls?: number
  catalogId?: string
  [member: string]: unknown
}

/** A tool as its server describes it. */
export interface McpToolInfo {
  name: string
  description?: string
  inputSchema?: Record<string, unknown>
  annotations?: Record<string, unknown>
  /** The server marks the tool as destructive, or as not read-only. */
  destructive?: boolean
}

/** A server of a run, with the tools found on it. */
export interface McpServerWithTools extends MCPServerConfig {
  tools: McpToolInfo[]
}
