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
  /** As the server writes it, and wants it back in a call. */
  name: string
  description?: string
  inputSchema?: unknown
  annotations?: McpToolAnnotations
  /** The server marks the tool as destructive, or as not read-only. */
  destructive?: boolean
  /** What the scan has found in the description: ids of `mcpScan.ts`. */
  suspicious?: string[]
}

export interface McpToolAnnotations {
  title?: string
  readOnlyHint?: boolean
  destructiveHint?: boolean
  idempotentHint?: boolean
  openWorldHint?: boolean
}

/** A server of a run, with the tools found on it. */
export interface McpServerWithTools extends MCPServerConfig {
  tools: McpToolInfo[]
}

/** A tool in the inspector, which shows also what the agent is not offered. */
export interface McpInspectedTool extends McpToolInfo {
  /** False once the user has switched it off. */
  enabled: boolean
  /** Refused by the server's own lists. */
  denied: boolean
}

export type McpInspection = { quarantined: boolean } & (
  | { ok: true; tools: McpInspectedTool[] }
  | { ok: false; error: string }
)

export interface McpResourceInfo {
  serverId: string
  uri: string
  name?: string
  description?: string
  mimeType?: string
}

export interface McpResourceContent {
  uri: string
  mimeType?: string
  text?: string
  /** Base64, when there is no text. */
  blob?: string
}

export interface McpPromptInfo {
  serverId: string
  name: string
  description?: string
  arguments?: { name: string; description?: string; required: boolean }[]
}

/** What a server has answered just now. */
export interface McpServerStatus {
  id: string
  name: string
  state: 'connected' | 'error' | 'disconnected' | 'disabled'
  error?: string
  toolCount: number
  resourceCount: number
  promptCount: number
  latencyMs?: number
  lastCheckedAt?: number
}

/** A server that the user can add by its name. An empty variable is theirs to fill in. */
export interface McpPreset extends MCPServerConfig {
  description: string
  category: string
  docsUrl: string
}

export interface McpServerList {
  servers: McpServerStatus[]
  presets: readonly McpPreset[]
  totalTools: number
}

/** How a server does over time. */
export interface McpHealthSnapshot {
  id: string
  name: string
  status: 'starting' | 'up' | 'down' | 'disabled' | 'quarantined'
  latencyMs?: number
  toolCount: number
  lastError?: string
  lastCheckedAt?: number
  /** Since it last answered. */
  restarts: number
  nextRetryAt?: number
  /** The last that a stdio server has written to its standard error. */
  stderrTail?: string
}

export interface McpCallLogEntry {
  serverId: string
  server: string
  tool: string
  ok: boolean
  /** 0 for a call that was refused before it reached the server. */
  ms: number
  at: number
  error?: string
}

/** What the user has decided about servers and their tools. */
export interface McpDecisions {
  autoQuarantine: boolean
  /** Ids of servers. */
  quarantined: string[]
  /** By server id, "::" and the tool's name. */
  approvals: Record<string, 'always' | 'deny'>
  /** The tools that are switched off, by server id. */
  disabledTools: Record<string, string[]>
}

/** A server of the public registry. */
export interface McpRegistryResult {
  id: string
  name: string
  title?: string
  description: string
  version?: string
  status?: string
  transport: 'stdio' | 'http' | 'sse'
  command?: string
  args?: string[]
  url?: string
  env?: Record<string, string>
  docsUrl?: string
}

export interface McpRegistryPage {
  ok: boolean
  results: McpRegistryResult[]
  nextCursor?: string
  /** Also of a page without results. */
  error?: string
  offline?: boolean
  cached?: boolean
  /** Older results in place of a failure. */
  stale?: boolean
  cachedAt?: number
}
