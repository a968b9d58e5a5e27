import type { RivalMcpGroup } from '../learned/rivals.ts'
import type {
  MCPServerConfig,
  McpCallLogEntry,
  McpDecisions,
  McpHealthSnapshot,
  McpInspection,
  McpPromptInfo,
  McpRegistryPage,
  McpRegistryResult,
  McpResourceContent,
  McpResourceInfo,
  McpServerList,
  McpServerStatus,
  McpToolInfo,
} from '../mcp.ts'
import { type Reply, request } from './member.ts'

export const MCP = {
  mcpTest: request<(server: MCPServerConfig) => Reply<{ tools: McpToolInfo[] }>>('plm:mcp:test'),
  mcpServersGet: request<() => McpServerList>('plm:mcp:servers'),
  mcpServerSave: request<(server: Partial<MCPServerConfig>) => Reply>('plm:mcp:save'),
  mcpServerDelete: request<(id: string) => { ok: true }>('plm:mcp:delete'),
  mcpConnect: request<(id: string) => McpServerStatus>('plm:mcp:connect'),
  mcpResources: request<(id: string) => McpResourceInfo[]>('plm:mcp:resources'),
  mcpReadResource: request<(id: string, uri: string) => McpResourceContent>('plm:mcp:readResource'),
  mcpPrompts: request<(id: string) => McpPromptInfo[]>('plm:mcp:prompts'),
  mcpPromptGet:
    request<(id: string, name: string, args?: Record<string, unknown>) => Reply<{ text: string }>>(
      'plm:mcp:promptGet',
    ),
  mcpHealthGet: request<() => McpHealthSnapshot[]>('plm:mcp:health:get'),
  /** One server's, or all when none is named. */
  mcpHealthCheck: request<(id?: string) => McpHealthSnapshot | McpHealthSnapshot[]>('plm:mcp:healthCheck'),
  mcpToolsExtended: request<(id: string) => McpInspection>('plm:mcp:toolsExtended'),
  mcpToolEnable:
    request<(id: string, tool: string, enabled: boolean) => Reply<{ disabled: string[] }>>(
      'plm:mcp:toolEnable',
    ),
  mcpCallLog: request<() => McpCallLogEntry[]>('plm:mcp:callLog'),
  mcpCallLogClear: request<() => { ok: true }>('plm:mcp:callLogClear'),
  mcpRegistrySearch: request<(query: string, cursor?: string) => McpRegistryPage>('plm:mcp:registrySearch'),
  mcpRegistryAdd:
    request<
      (
        result: McpRegistryResult,
        name?: string,
      ) => { ok: true; id: string; config: MCPServerConfig } | { ok: false; error: string; id?: string }
    >('plm:mcp:registryAdd'),
  mcpV2SettingsGet: request<() => McpDecisions>('plm:mcp:settingsGet'),
  mcpV2SettingsSet: request<(patch: Partial<McpDecisions>) => McpDecisions>('plm:mcp:settingsSet'),
  mcpQuarantineSet:
    request<(id: string, quarantined: boolean) => Reply<{ quarantined: boolean }>>('plm:mcp:quarantineSet'),
  mcpApprovalSet:
    request<(id: string, tool: string, decision?: string | null) => Reply>('plm:mcp:approvalSet'),
  mcpElicitDecision:
    request<
      (
        requestId: string,
        action: string,
        content?: Record<string, unknown>,
      ) => { ok: boolean; error?: string }
    >('plm:mcp:elicitDecision'),
  rivalsMcp: request<() => RivalMcpGroup[]>('plm:rivals:mcp'),
}
