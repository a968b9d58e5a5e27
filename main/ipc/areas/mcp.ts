/*
 * Turns the page's requests about MCP servers into calls on the agent's MCP modules, giving them
 * texts and records in place of unchecked values. Saving, deleting and adding a server hand their
 * answer through checked, which starts a health round in the background and returns the answer
 * unchanged. Tool switches, approvals and quarantine are kept in the gate state, so these handlers
 * write there, and some read back from it for their answer. Requests that lack a server, tool or
 * request id are refused with a record and not by throwing.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { textIn } from '../../../shared/base/text.ts'
import type { MCP } from '../../../shared/bridge/mcp.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { resolveElicitation } from '../../agent/mcp/decisions.ts'
import { checkHealth, healthAll, healthTick } from '../../agent/mcp/health.ts'
import { startOAuthFlow } from '../../agent/mcp/oauth/signIn.ts'
import { clearOAuth, oauthStatusFor } from '../../agent/mcp/oauth/store.ts'
import { addFromRegistry } from '../../agent/mcp/registry/add.ts'
import { searchRegistry } from '../../agent/mcp/registry/public.ts'
import { deleteServer, saveServer } from '../../agent/mcp/registry/save.ts'
import {
  connect,
  getPrompt,
  inspectTools,
  listPrompts,
  listResources,
  listServers,
  readResource,
} from '../../agent/mcp/registry/servers.ts'
import { callLog, clearCallLog } from '../../agent/mcp/state/callLog.ts'
import {
  isQuarantined,
  publicState,
  setApproval,
  setAutoQuarantine,
  setQuarantined,
  setToolEnabled,
} from '../../agent/mcp/state/gateState.ts'
import { storedServer } from '../../agent/mcp/storedServer.ts'
import { mcpListTools } from '../../agent/mcp/tools/discovery.ts'
import { withRivalValues } from '../../agent/skills/rivalServers.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/**
 * Shared by the two handlers that need both ids. The const assertion keeps ok as the literal
 * false, which a result type split by ok needs.
 */
const TOOL_REQUIRED = { ok: false, error: 'server id and tool name required' } as const

export const mcp: Forwards<typeof MCP & typeof UNLISTED> = {
  // The cast checks nothing at run time: recordOf only sees to it that there is a record, so
  // fields may be absent or of another type.
  mcpTest: (server) => mcpListTools(storedServer(recordOf(server) as MCPServerConfig)),
  mcpServersGet: listServers,
  // The rival values have to be there before saving. If that step rejects, nothing is saved and no
  // health round starts.
  mcpServerSave: async (server) => checked(saveServer(await withRivalValues(recordOf(server)))),
  mcpServerDelete: (id) => checked(deleteServer(textOf(id))),
  mcpConnect: (id) => connect(textOf(id)),
  mcpResources: (id) => listResources(textOf(id)),
  mcpReadResource: (id, uri) => readResource(textOf(id), textOf(uri)),
  mcpPrompts: (id) => listPrompts(textOf(id)),
  mcpPromptGet: (id, name, args) => getPrompt(textOf(id), textOf(name), promptArgs(args)),

  mcpHealthGet: healthAll,
  mcpHealthCheck: (id) => checkHealth(textIn(id)),

  mcpToolsExtended: (id) => inspectTools(textOf(id)),
  // Only a literal false switches the tool off; undefined, null or 0 switch it on.
  mcpToolEnable(id, tool, enabled) {
    if (!id || !tool) return TOOL_REQUIRED
    return { ok: true, disabled: setToolEnabled(textOf(id), textOf(tool), enabled !== false) }
  },
  // Anything but the two known decisions, such as 'ask' or undefined, is passed on as undefined.
  mcpApprovalSet(id, tool, decision) {
    if (!id || !tool) return TOOL_REQUIRED
    const isDecision = decision === 'always' || decision === 'deny'
    setApproval(textOf(id), textOf(tool), isDecision ? decision : undefined)
    return { ok: true }
  },
  mcpQuarantineSet(given, quarantined) {
    const id = textOf(given)
    if (!id) return { ok: false, error: 'server id required' }
    setQuarantined(id, quarantined !== false)
    // Asked only on release, and after the gate state has changed, so that the check meets the
    // server as released. The answer does not wait for it.
    if (quarantined === false) void checkHealth(id)
    return { ok: true, quarantined: isQuarantined(id) }
  },
  mcpV2SettingsGet: publicState,
  mcpV2SettingsSet(patch) {
    // A value that is not a boolean is skipped: { autoQuarantine: 'yes' } changes nothing, and the
    // page still gets the present state.
    const { autoQuarantine } = recordOf(patch)
    if (typeof autoQuarantine === 'boolean') setAutoQuarantine(autoQuarantine)
    return publicState()
  },

  mcpCallLog: callLog,
  mcpCallLogClear() {
    clearCallLog()
    return { ok: true }
  },

  mcpRegistrySearch: (query, cursor) => searchRegistry(textOf(query), textOf(cursor)),
  // The addition takes time, so the health round hangs on its promise; started at once, it could
  // miss the new server. A rejection skips it.
  mcpRegistryAdd: (result, name) => addFromRegistry(recordOf(result), textOf(name)).then(checked),

  mcpOauthSignin(given, url) {
    const id = textOf(given)
    // Only the id is known here, so it serves as the name too. The url comes after the spread and
    // therefore wins over one from storedServer.
    return startOAuthFlow({ ...storedServer({ id, name: id }), url: textOf(url) })
  },
  mcpOauthStatus: (id) => oauthStatusFor(textOf(id)),
  mcpOauthSignout: (id) => clearOAuth(textOf(id)),

  mcpElicitDecision(given, action, content) {
    const requestId = textOf(given)
    if (!requestId) return { ok: false, error: 'requestId required' }
    // Whatever is neither 'accept' nor 'cancel' counts as 'decline', a missing action included.
    if (action !== 'accept')
      return { ok: resolveElicitation(requestId, { action: action === 'cancel' ? 'cancel' : 'decline' }) }
    // Spreading false adds nothing, so without a record the content key is absent and not
    // undefined.
    return { ok: resolveElicitation(requestId, { action, ...(isRecord(content) && { content }) }) }
  },
}

/** The list of servers has changed: how they do is found out now, and not in a minute. */
function checked<T>(answer: T): T {
  // Not awaited: the page has its answer before the servers have been asked.
  void healthTick()
  return answer
}

/**
 * Falling back to an empty record lets callers destructure and list entries without a check of
 * their own.
 */
const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

/** A template takes texts. Undefined when there is nothing to fill in. */
function promptArgs(args: unknown): Record<string, string> | undefined {
  // Names made of blanks are dropped, the others stay untrimmed: { ' ': 'x', ' a ': 'y' } leaves '
  // a '.
  const named = Object.entries(recordOf(args)).filter(([name]) => name.trim())
  return named.length > 0
    ? Object.fromEntries(named.map(([name, value]) => [name, textOf(value)]))
    : undefined
}
