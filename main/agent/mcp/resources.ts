/*
 * Asks a server for its resources, prompts and tools, and turns the untyped answers into the
 * shapes of the app. Single requests go through `ask`, which throws a readable error, while
 * `mcpProbeServer` asks for all three over one client and returns its failure as a value. Entries
 * are read member by member, and one without its uri or name is dropped rather than failing the
 * list. No state is kept here; the probe hands the tools it found to `rememberTools`.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type {
  MCPServerConfig,
  McpPromptInfo,
  McpResourceContent,
  McpResourceInfo,
  McpToolInfo,
} from '../../../shared/mcp.ts'
import { McpTransportError, probeTimeoutMs } from './client/contract.ts'
import { mcpFriendlyError } from './client/errorText.ts'
import { contentText } from './content.ts'
import { withClient } from './pool.ts'
import { listAllTools, rememberTools } from './tools/discovery.ts'
import { listOf } from './tools/toolInfo.ts'

/*
 * What a server offers besides tools. People read it; the agent doesn't.
 */

export const mcpListResources = async (server: MCPServerConfig): Promise<McpResourceInfo[]> =>
  resourcesIn(await ask(server, 'resources/list'), server)

/**
 * The result carries the uri that was asked for, not one from the answer.
 */
export const mcpReadResource = async (server: MCPServerConfig, uri: string): Promise<McpResourceContent> =>
  readContent(uri, await ask(server, 'resources/read', { uri }))

export const mcpListPrompts = async (server: MCPServerConfig): Promise<McpPromptInfo[]> =>
  promptsIn(await ask(server, 'prompts/list'), server)

/** A prompt as its server fills it in. */
export const mcpGetPrompt = async (
  server: MCPServerConfig,
  name: string,
  args: object = {},
): Promise<string> => renderPromptResult(await ask(server, 'prompts/get', { name, arguments: args }))

/** Fails with words for the user. */
async function ask(server: MCPServerConfig, method: string, params: object = {}): Promise<unknown> {
  try {
    // The `await` matters: a bare returned promise would reject outside this try, and the raw
    // error would reach the user.
    return await withClient(server, (client) => client.call(method, params, probeTimeoutMs(server)))
  } catch (failure) {
    throw new Error(mcpFriendlyError(server, failure))
  }
}

/** Some servers never answer what they don't know, and the count of their tools would wait for it. */
const EXTRAS_MS = 3000

/**
 * `ok` speaks for the tools alone. Empty `resources` or `prompts` can also mean that the server
 * refused them or was too slow.
 */
export type McpProbe =
  | { ok: true; tools: McpToolInfo[]; resources: McpResourceInfo[]; prompts: McpPromptInfo[] }
  /** With the HTTP status when a remote server has refused. */
  | { ok: false; error: string; status?: number }

/** Asks a server for all that it offers. Tools it must have; many know nothing of the rest. Never rejects. */
export async function mcpProbeServer(server: MCPServerConfig): Promise<McpProbe> {
  const timeoutMs = probeTimeoutMs(server)
  try {
    // `allSettled` lets the extras fail without taking the tools along, and holds the client until
    // all three are done. With a timeout of 10000 the tools get all of it and each extra 3000;
    // with 2000 each gets 2000.
    const [tools, resources, prompts] = await withClient(server, (client) =>
      Promise.allSettled([
        listAllTools(client, timeoutMs),
        client.call('resources/list', {}, Math.min(timeoutMs, EXTRAS_MS)),
        client.call('prompts/list', {}, Math.min(timeoutMs, EXTRAS_MS)),
      ]),
    )
    // A failed tool list is a settled entry here, so it never reaches the catch below, which is
    // for failures of `withClient` itself.
    if (tools.status === 'rejected') return failed(server, tools.reason)
    rememberTools(server, tools.value)
    return {
      ok: true,
      tools: tools.value,
      resources: resources.status === 'fulfilled' ? resourcesIn(resources.value, server) : [],
      prompts: prompts.status === 'fulfilled' ? promptsIn(prompts.value, server) : [],
    }
  } catch (failure) {
    return failed(server, failure)
  }
}

/**
 * The status is taken from the raw failure and kept apart from the text, because `connect` starts
 * a sign-in when it is 401.
 */
function failed(server: MCPServerConfig, failure: unknown): McpProbe {
  const status = failure instanceof McpTransportError ? failure.status : undefined
  return { ok: false, error: mcpFriendlyError(server, failure), ...(status !== undefined && { status }) }
}

/** Those of an entry's members that are texts. */
function textsOf<Name extends string>(entry: Record<string, unknown>, names: readonly Name[]) {
  // A member that is missing or no text leaves no key at all, so callers can spread the result
  // without bringing in undefined values.
  const texts = names.flatMap((name) => (typeof entry[name] === 'string' ? [[name, entry[name]]] : []))
  return Object.fromEntries(texts) as { [N in Name]?: string }
}

const resourcesIn = (result: unknown, { id: serverId }: MCPServerConfig): McpResourceInfo[] =>
  listOf(result, 'resources')
    .filter(isRecord)
    .flatMap((entry) => {
      // An empty uri drops the entry like a missing one, since nothing could be read by it.
      const { uri, ...texts } = textsOf(entry, ['uri', 'name', 'description', 'mimeType'])
      return uri ? [{ serverId, uri, ...texts }] : []
    })

const promptsIn = (result: unknown, { id: serverId }: MCPServerConfig): McpPromptInfo[] =>
  listOf(result, 'prompts')
    .filter(isRecord)
    .flatMap((entry) => {
      const { name, ...texts } = textsOf(entry, ['name', 'description'])
      const args = listOf(entry, 'arguments')
        .filter(isRecord)
        .flatMap((argument) => {
          const { name, ...texts } = textsOf(argument, ['name', 'description'])
          // An argument counts as required only when the server says exactly `true`; a text such
          // as "true" makes it optional.
          return name ? [{ name, ...texts, required: argument.required === true }] : []
        })
      return name ? [{ serverId, name, ...texts, ...(args.length > 0 && { arguments: args }) }] : []
    })

/** The texts of a resource; its bytes only when it has none. */
export function readContent(uri: string, result: unknown): McpResourceContent {
  const parts = listOf(result, 'contents').filter(isRecord)
  // Each name is searched through all parts on its own, so the type and the blob may come from
  // different parts.
  const first = (name: string) => parts.map((part) => part[name]).find((value) => typeof value === 'string')
  const texts = parts.map(({ text }) => text).filter((text) => typeof text === 'string')
  const [mimeType, blob] = [first('mimeType'), first('blob')]
  // One text is enough to leave the blob out, even an empty one. Texts "a" and "b" around a blob
  // give "a\nb".
  return {
    uri,
    ...(mimeType !== undefined && { mimeType }),
    ...(texts.length > 0 ? { text: texts.join('\n') } : blob !== undefined && { blob }),
  }
}

/** The messages of a prompt, each under its role. */
export function renderPromptResult(result: unknown): string {
  const messages = listOf(result, 'messages')
  // An answer without messages is shown as JSON, so that the user sees what did come.
  if (messages.length === 0) return JSON.stringify(result, null, 2) ?? '(empty prompt result)'
  return messages
    .map((message) => {
      const { role, content } = isRecord(message) ? message : {}
      // Content may be a text, a list of parts or a single part; a single one is wrapped so that
      // `contentText` gets a list either way.
      const parts = Array.isArray(content) ? content : isRecord(content) ? [content] : []
      const text = typeof content === 'string' ? content : contentText(parts)
      return `[${typeof role === 'string' ? role : 'message'}]\n${text || '(empty)'}`
    })
    .join('\n\n')
}
