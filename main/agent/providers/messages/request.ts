import { thinkingBudgetFor } from '../../../../shared/models/effort.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { defaultMaxTokensFor } from '../models/outputLimits.ts'
import { splitSystemPrompt } from '../systemSplit.ts'
import { safeToolInput } from '../toolCalls.ts'
import type { ProviderMessage, StreamArgs } from '../types.ts'
import { CACHE_MARK, type Cacheable } from '../wire/cacheMarks.ts'
import { parseDataUrl } from '../wire/images.ts'
import { tuningOf } from '../wire/tuning.ts'

type Block = Cacheable &
  (
    | { type: 'text'; text: string }
    | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }
    | { type: 'thinking'; thinking: string; signature: string }
    | { type: 'tool_use'; id: string; name: string; input: object }
    | { type: 'tool_result'; tool_use_id: string; content: Block[]; is_error: boolean }
  )

interface Message {
  role: 'user' | 'assistant'
  content: Block[]
}

/** What an answer needs beside the tokens that the model may think with. */
const ANSWER_TOKENS = 4096

/**
 * The body of a call. At most three places carry a cache mark: the stable part of the system prompt, the tools, and
 * the newest block, so that the conversation so far is a cached beginning for the next turn.
 */
export function messagesBody(args: StreamArgs) {
  const { provider, model, maxTokens, reasoning, temperature } = args.model
  const cached = args.promptCaching !== false
  const limit = maxTokens ?? defaultMaxTokensFor(model)
  const budget = thinkingBudgetFor(provider, model, reasoning)
  const { topP, stop } = tuningOf(args)
  // Thinking allows no other temperature than 1, and no tuning.
  const choice = budget
    ? { thinking: { type: 'enabled', budget_tokens: budget }, temperature: 1 }
    : {
        temperature: typeof temperature === 'number' ? temperature : undefined,
        top_p: topP,
        stop_sequences: stop,
      }
  return {
    model,
    max_tokens: budget ? Math.max(limit, budget + ANSWER_TOKENS) : limit,
    system: systemBlocks(args.system, cached),
    messages: cached ? markNewest(toMessages(args.messages)) : toMessages(args.messages),
    stream: true,
    tools: args.tools.length > 0 ? toolEntries(args.tools, cached) : undefined,
    ...choice,
  }
}

function systemBlocks(system: string, cached: boolean): Block[] {
  const { stable, dynamic } = splitSystemPrompt(system)
  return [
    { type: 'text', text: stable, ...(cached ? { cache_control: CACHE_MARK } : {}) },
    ...(dynamic ? [{ type: 'text' as const, text: dynamic }] : []),
  ]
}

const toolEntries = (tools: readonly ToolDef[], cached: boolean) =>
  tools.map(({ name, description, parameters }, index) => ({
    name,
    description,
    input_schema: parameters,
    cache_control: cached && index === tools.length - 1 ? CACHE_MARK : undefined,
  }))

function markNewest(messages: Message[]): Message[] {
  const newest = messages.at(-1)?.content.at(-1)
  if (newest) newest.cache_control = CACHE_MARK
  return messages
}

/** The conversation with one message for neighbours of one role: results of tools are the user's. */
export function toMessages(conversation: readonly ProviderMessage[]): Message[] {
  const messages: Message[] = []
  const declared = new Set<string>()
  for (const entry of conversation) {
    const content = blocksOf(entry, declared)
    if (content.length === 0) continue
    const role = entry.role === 'assistant' ? 'assistant' : 'user'
    const last = messages.at(-1)
    if (last?.role === role) last.content.push(...content)
    else messages.push({ role, content })
  }
  if (messages[0]?.role === 'assistant')
    messages.unshift({ role: 'user', content: [{ type: 'text', text: '(conversation continues)' }] })
  return messages
}

/** `declared` collects the ids of the calls: a result without its call would be refused. */
function blocksOf(entry: ProviderMessage, declared: Set<string>): Block[] {
  if (entry.role === 'user') {
    const images = imageBlocks(entry.images)
    // The protocol refuses an empty text, and a picture can speak for itself.
    return entry.text || images.length === 0 ? [{ type: 'text', text: entry.text }, ...images] : images
  }
  if (entry.role === 'assistant') {
    const { thinking, thinkingSignature: signature, text, toolCalls = [] } = entry
    for (const call of toolCalls) declared.add(call.id)
    return [
      ...(thinking && signature ? [{ type: 'thinking' as const, thinking, signature }] : []),
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...toolCalls.map(
        ({ id, name, args }): Block => ({ type: 'tool_use', id, name, input: safeToolInput(args) }),
      ),
    ]
  }
  if (!declared.has(entry.callId)) return []
  const text = entry.content || '(empty tool result)'
  return [
    {
      type: 'tool_result',
      tool_use_id: entry.callId,
      content: [{ type: 'text', text }, ...imageBlocks(entry.images)],
      is_error: entry.isError ?? false,
    },
  ]
}

const imageBlocks = (images: readonly string[] = []): Block[] =>
  images.flatMap((url) => {
    const image = parseDataUrl(url)
    if (!image) return []
    return [{ type: 'image', source: { type: 'base64', media_type: image.mediaType, data: image.data } }]
  })
