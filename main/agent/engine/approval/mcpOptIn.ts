import type { McpServerWithTools } from '../../../../shared/mcp.ts'
import { isTyped } from '../../../../shared/run/rows.ts'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { slugMcpName, splitMcpName } from '../../mcp/names.ts'
import { mcpToolDefs } from '../../mcp/toolDefs.ts'
import type { Run } from '../run/run.ts'
import { mcpNameAliases } from './mcpAliases.ts'

/**
 * A server's tool is somebody else's program: the agent may not reach for one of its own accord. Returns what to
 * tell the user when the run does so; null when there is nothing to say.
 */
export function mcpNotice(run: Run, { kind, payload }: ApprovalRequest): Bilingual | null {
  if (kind !== 'mcp') return null
  const { toolName = '' } = payload
  const tool = resolveMcpTool(toolName, run.mcpServers)
  const isWanted =
    readField(fields.mcpAutoUse, run.settings) || isAskedFor(userText(run.params.messages), toolName, tool)
  if (isWanted) return null
  const label = tool ? `${tool.server} → ${tool.tool}` : toolName || 'MCP tool'
  return {
    en: `\n[MCP opt-in] An MCP tool (${label}) was invoked without an explicit request. You called an MCP tool the user didn't ask for — confirm it's necessary or use the 145 core tools instead. Approval is required; full-access mode never auto-approves MCP.\n`,
    ar: `يريد الوكيل استعمال أداة MCP لم تطلبها: ${label}. تلزم موافقتك، حتى مع الوصول الكامل.`,
  }
}

interface McpTool {
  server: string
  tool: string
}

/** The server and tool behind a name, which may be the tool's own or the one that the model calls. */
export function resolveMcpTool(name: string, servers: readonly McpServerWithTools[]): McpTool | null {
  if (!name) return null
  const defs = mcpToolDefs(servers)
  const found =
    defs.find(({ mcpToolName = '' }) => slugMcpName(mcpToolName) === slugMcpName(name)) ??
    defs.find((def) => def.name === name)
  return found ? { server: found.mcpServerName ?? '', tool: found.mcpToolName ?? '' } : splitMcpName(name)
}

/** Whether the user's own words name the tool or its server, or ask for servers at large. */
export function isAskedFor(text: string, toolName: string, tool: McpTool | null): boolean {
  const said = text.toLowerCase()
  const names = tool
    ? [...mcpNameAliases(tool.server), ...(tool.tool.length >= 5 ? mcpNameAliases(tool.tool) : [])]
    : []
  if (toolName.length >= 4) names.push(toolName.toLowerCase())
  return names.some((name) => said.includes(name)) || ASKS_IN_WORDS.some((words) => words.test(said))
}

const ASKS_IN_WORDS = [
  /\b(?:use|using|call|invoke|via|through|run)\b[^.!?\r\n]{0,60}\bmcp\b/,
  /(?:استخدم|استعمل|عبر|باستخدام|شغل|شغّل)[^.!?\r\n]{0,60}(?:mcp|سيرفر|خادم)/,
]

/** What the user has typed. The engine's own rows must not speak for them. */
export const userText = (messages: readonly ChatMessage[]): string =>
  messages
    .filter(isTyped)
    .map(({ content }) => content.trim())
    .filter(Boolean)
    .join('\n')
    .slice(0, 8000)
