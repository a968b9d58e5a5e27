import type { MCPServerConfig } from '../mcp.ts'
import { type Reply, request } from './member.ts'

export const MCP = {
  mcpTest: request<(server: MCPServerConfig) => unknown>('plm:mcp:test'),
  mcpServersGet: request<() => unknown>('plm:mcp:servers'),
  mcpServerSave: request<(server: MCPServerConfig) => Reply>('plm:mcp:save'),
  mcpServerDelete: request<(id: string) => { ok: true }>('plm:mcp:delete'),
  mcpConnect: request<(id: string) => unknown>('plm:mcp:connect'),
  mcpResources: request<(id: string) => unknown>('plm:mcp:resources'),
  mcpReadResource: request<(id: string, uri: string) => unknown>('plm:mcp:readResource'),
  mcpPrompts: request<(id: string) => unknown>('plm:mcp:prompts'),
  mcpPromptGet:
    request<(id: string, name: string, args?: Record<string, unknown>) => Reply<{ text: string }>>(
      'plm:mcp:promptGet',
    ),
  mcpHealthGet: request<() => unknown>('plm:mcp:health:get'),
  mcpHealthCheck: request<(id?: string) => unknown>('plm:mcp:healthCheck'),
  mcpToolsExtended: request<(id: string) => unknown>('plm:mcp:toolsExtended'),
  mcpToolEnable:
    request<(id: string, tool: string, enabled: boolean) => Reply<{ disabled: string[] }>>(
      'plm:mcp:toolEnable',
    ),
  mcpCallLog: request<() => unknown>('plm:mcp:callLog'),
  mcpCallLogClear: request<() => { ok: true }>('plm:mcp:callLogClear'),
  mcpRegistrySearch: request<(query: string, cursor?: string) => unknown>('plm:mcp:registrySearch'),
  mcpRegistryAdd: request<(result: unknown, name?: string) => unknown>('plm:mcp:registryAdd'),
  mcpV2SettingsGet: request<() => unknown>('plm:mcp:settingsGet'),
  mcpV2SettingsSet: request<(patch: unknown) => unknown>('plm:mcp:settingsSet'),
  mcpQuarantineSet:
    request<(id: string, quarantined: boolean) => Reply<{ quarantined: boolean }>>('plm:mcp:quarantineSet'),
  mcpApprovalSet: request<(id: string, tool: string, decision: string) => Reply>('plm:mcp:approvalSet'),
  mcpElicitDecision:
    request<(requestId: string, action: string, content?: unknown) => Reply>('plm:mcp:elicitDecision'),
  rivalsMcp: request<() => unknown>('plm:rivals:mcp'),
}
