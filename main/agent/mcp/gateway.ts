/*
 * Takes a tool call from the checks through the server to a plain result. mcpCallTool first asks
 * REFUSALS in order, then askServer sends the request through a pooled client and textOf turns the
 * answer into text. Errors thrown on that way are caught in mcpCallTool and become a failed
 * result, and refusals, failures and successes all end up in the call log. A random token ties the
 * progress notices to their call.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import type { McpToolResult } from '../toolkit/context.ts'
import { callTimeoutMs, describe, McpAnswerError } from './client/contract.ts'
import { mcpFriendlyError } from './client/errorText.ts'
import { contentText } from './content.ts'
import { showElicitation } from './decisions.ts'
import { withClient } from './pool.ts'
import { recordToolCall } from './state/callCounts.ts'
import { logToolCall } from './state/callLog.ts'
import { isDenied, isQuarantined } from './state/gateState.ts'
import { storedServer } from './storedServer.ts'
import { toolAccessAllowed } from './tools/access.ts'
import { heldReasons } from './tools/pins.ts'
import { expectProgress, forgetProgress, progressText } from './traffic.ts'

/** Why a call does not even reach the server; the first that has a word says it. */
const REFUSALS: ((server: MCPServerConfig, tool: string) => string | false | undefined)[] = [
  (server) =>
    isQuarantined(server.id) &&
    `MCP server "${nameOf(server)}" is quarantined by the security scanner. Release it in the MCP panel to allow tool calls.`,
  (server, tool) =>
    isDenied(server.id, tool) &&
    `You previously chose "Deny" for "${tool}" on "${server.name}". Re-allow it in the MCP panel (tool switches or "Reset approvals").`,
  (server, tool) =>
    !toolAccessAllowed(server, tool) &&
    `MCP tool "${tool}" is blocked by the allow/deny tool list of "${nameOf(server)}". Edit the lists in the MCP panel to allow it.`,
  (server, tool) => {
    // A falsy answer means that nothing is held, and the call goes on.
    const reasons = heldReasons(server.id, tool)
    return (
      reasons &&
      `MCP tool "${tool}" on "${nameOf(server)}" changed its ${reasons.join(' and ')} after it was last approved. Open the re-approval card and accept the new definition before calling it again.`
    )
  },
]

/**
 * An empty name falls back to the id too, hence || and not ??.
 */
const nameOf = ({ name, id }: MCPServerConfig): string => name || id

/** Calls a server's tool by its own name. The one road there, and it never rejects. */
export async function mcpCallTool(
  given: MCPServerConfig,
  tool: string,
  args: object,
): Promise<McpToolResult> {
  // Checks, call and log all use this configuration from here on, not the one that was handed in.
  const server = storedServer(given)
  const startedAt = Date.now()
  const failed = (error: string, ms: number): McpToolResult => {
    log(server, tool, ms, error)
    return { ok: false, output: '', error }
  }
  for (const refusalOf of REFUSALS) {
    const refusal = refusalOf(server, tool)
    if (refusal) return failed(refusal, 0)
  }
  try {
    const output = await askServer(server, tool, args)
    log(server, tool, Date.now() - startedAt)
    await recordToolCall(server.id)
    return { ok: true, output }
  } catch (failure) {
    const message = messageOf(failure)
    // The raw message is tested, before mcpFriendlyError rewords it. The word boundary lets
    // "Elicitation required" match but not "felicity".
    if (/\belicit/i.test(message)) showElicitation(server, message, tool)
    return failed(mcpFriendlyError(server, failure), Date.now() - startedAt)
  }
}

function log({ id, name }: MCPServerConfig, tool: string, ms: number, error?: string): void {
  // A call counts as ok when no error text is given, and at is the time of logging, not of the
  // start.
  const entry = { serverId: id, server: name, tool, ok: error === undefined, ms, at: Date.now() }
  logToolCall(error === undefined ? entry : { ...entry, error })
}

async function askServer(server: MCPServerConfig, name: string, args: object): Promise<string> {
  const progressToken = randomUUID()
  // This has to come before the request, since notices can arrive while the call is still running.
  expectProgress(progressToken)
  try {
    const params = { name, arguments: args, _meta: { progressToken } }
    const result = await withClient(server, (client) =>
      client.call('tools/call', params, callTimeoutMs(server)),
    )
    // When textOf throws, the progress is not added, so a failure carries only its own message.
    const output = textOf(result, name, server)
    const progress = progressText(progressToken)
    return progress ? `${output}\n[progress: ${progress}]` : output
  } finally {
    // Runs after a timeout or a thrown answer as well, so no token stays behind.
    forgetProgress(progressToken)
  }
}

/** What a server has answered, in words. A failure that it reports is thrown. */
function textOf(result: unknown, tool: string, server: MCPServerConfig): string {
  if (result === undefined || result === null)
    throw new McpAnswerError(
      `MCP tool "${tool}" returned no result (${describe(server)}). The server may have dropped it; retry the call.`,
    )
  // A bare value is treated as content: 'done' becomes { content: 'done' } and then the single
  // part ['done'].
  const { content, structuredContent, isError } = isRecord(result) ? result : { content: result }
  const parts = typeof content === 'string' ? [content] : Array.isArray(content) ? content : []
  const text =
    contentText(parts) || (structuredContent === undefined ? '' : JSON.stringify(structuredContent, null, 2))
  // Comes after the text is made, so that the server's own words are preferred to the general
  // sentence. Only a literal true counts as an error.
  if (isError === true)
    throw new McpAnswerError(text || `MCP tool "${tool}" reported an error (${describe(server)}).`)
  return text || '(empty result)'
}
