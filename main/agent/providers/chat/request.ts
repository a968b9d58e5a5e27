import { effortWireFor, normalizeEffortLevel } from '../../../../shared/models/effort.ts'
import { PROVIDER_PRESETS } from '../../../../shared/models/providers.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { defaultMaxTokensFor } from '../models/outputLimits.ts'
import { effortDescriptorFor } from '../models/routerList.ts'
import { providerBaseUrl } from '../presets.ts'
import { splitSystemPrompt } from '../systemSplit.ts'
import { safeToolArguments } from '../toolCalls.ts'
import type { ProviderMessage, StreamArgs } from '../types.ts'
import { CACHE_MARK, type Cacheable } from '../wire/cacheMarks.ts'
import { parseDataUrl } from '../wire/images.ts'
import { tuningOf } from '../wire/tuning.ts'
import { refusedTools, refusesCacheMarks } from './refusals.ts'

type Part = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } }

type Message = Cacheable &
  (
    | { role: 'system' | 'user'; content: string | Part[] }
    | { role: 'assistant'; content: string; tool_calls?: object[] }
    | { role: 'tool'; tool_call_id: string; content: string }
  )

/** This name can never belong to anybody else, and the product has no address of its own. */
const PRODUCT_ADDRESS = 'https://varova.invalid'

export function chatAddress({ model, baseUrl }: StreamArgs): string {
  const base = providerBaseUrl(model.provider, baseUrl) || PROVIDER_PRESETS.openai.baseUrl
  // Local servers are often entered as a bare origin.
  const bare = URL.canParse(base) && new URL(base).pathname === '/'
  return `${base}${bare ? '/v1' : ''}/chat/completions`
}

export const chatHeaders = ({ apiKey, model }: StreamArgs): Record<string, string> => ({
  'content-type': 'application/json',
  ...(apiKey ? { authorization: `Bearer ${apiKey}` } : {}),
  ...(model.provider === 'openrouter' ? { 'HTTP-Referer': PRODUCT_ADDRESS, 'X-Title': 'Varova' } : {}),
})

/** The body of a call, and whether it carries cache marks. Members without a value are not sent. */
export function chatBody(args: StreamArgs) {
  const { provider, model, maxTokens, temperature } = args.model
  const cached = args.promptCaching !== false && !refusesCacheMarks(args)
  const { topP, stop, parallelToolCalls } = tuningOf(args)
  const refused = refusedTools(args)
  const tools = args.tools.filter((tool) => !refused.has(tool.name))
  const limit = takesCompletionTokens(model) ? 'max_completion_tokens' : 'max_tokens'
  const body = {
    model,
    messages: toMessages(args.system, args.messages, cached),
    stream: true,
    cache_control: cached ? CACHE_MARK : undefined,
    stream_options: provider === 'ollama' ? undefined : { include_usage: true },
    [limit]: maxTokens ?? defaultMaxTokensFor(model),
    temperature: typeof temperature === 'number' ? temperature : undefined,
    ...effortFields(args),
    top_p: topP,
    stop,
    ...(tools.length > 0
      ? { tools: toolEntries(tools, cached), tool_choice: 'auto', parallel_tool_calls: parallelToolCalls }
      : {}),
    usage: provider === 'openrouter' ? { include: true } : undefined,
  }
  return { body, cached }
}

const takesCompletionTokens = (model: string) => /(^|\/)(o\d|gpt-5)/.test(model)

/** Servers that do not know these fields may refuse them, so they go only where the model is known to reason. */
function effortFields({ model: { provider, model, reasoning } }: StreamArgs) {
  if (!reasoning || reasoning === 'off') return {}
  const known =
    provider === 'openai' ||
    provider === 'openrouter' ||
    /(^|\/)(o\d|gpt-5)|reasoner|r1|thinking/i.test(model)
  if (!known) return {}
  const descriptor = effortDescriptorFor(provider, model)
  return effortWireFor(descriptor, normalizeEffortLevel(descriptor, reasoning))
}

const toolEntries = (tools: readonly ToolDef[], cached: boolean) =>
  tools.map(({ name, description, parameters }, index) => ({
    type: 'function',
    function: { name, description, parameters },
    cache_control: cached && index === tools.length - 1 ? CACHE_MARK : undefined,
  }))

/** With marks the stable part of the system prompt is a message of its own; without, the prompt is one text. */
export function toMessages(
  system: string,
  conversation: readonly ProviderMessage[],
  cached: boolean,
): Message[] {
  const { stable, dynamic, hasSplit } = splitSystemPrompt(system)
  const declared = new Set<string>()
  const rows = conversation.flatMap((entry) => toMessage(entry, declared))
  if (!hasSplit) return [{ role: 'system', content: stable }, ...rows]
  if (!cached) return [{ role: 'system', content: `${stable}\n\n${dynamic}` }, ...rows]
  return [
    { role: 'system', content: stable, cache_control: CACHE_MARK },
    ...(dynamic ? [{ role: 'system' as const, content: dynamic }] : []),
    ...rows,
  ]
}

/** `declared` collects the ids of the calls: a result without its call would be refused. */
function toMessage(entry: ProviderMessage, declared: Set<string>): Message[] {
  if (entry.role === 'user') {
    const { text, images } = entry
    if (!images?.length) return [{ role: 'user', content: text }]
    const accepted = images.filter((url) => parseDataUrl(url))
    const parts = accepted.map((url): Part => ({ type: 'image_url', image_url: { url } }))
    return [{ role: 'user', content: [{ type: 'text', text }, ...parts] }]
  }
  if (entry.role === 'assistant') {
    const { text, toolCalls = [] } = entry
    for (const call of toolCalls) declared.add(call.id)
    const calls = toolCalls.map(({ id, name, args }) => ({
      id,
      type: 'function',
      function: { name, arguments: safeToolArguments(args) },
    }))
    // Some servers refuse a message without content.
    const content = text?.trim() ? text : ' '
    return [{ role: 'assistant', content, ...(calls.length > 0 ? { tool_calls: calls } : {}) }]
  }
  if (!declared.has(entry.callId)) return []
  return [{ role: 'tool', tool_call_id: entry.callId, content: entry.content || '(empty tool result)' }]
}
