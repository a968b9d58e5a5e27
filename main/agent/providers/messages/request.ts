/*
 * Turns a prepared call into the headers and body of the messages protocol. The turns are first
 * flattened into messages whose roles alternate, and only then is the newest block marked for the
 * cache, since merging decides which block is last. System prompt and tools get their marks while
 * they are built. The message list is made anew for each body, which is why the helpers may change
 * it in place.
 */
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { safeToolInput } from '../toolCalls.ts'
import type { StreamArgs } from '../types.ts'
import type { Call } from '../wire/ask.ts'
import { CACHE_MARK, type Cacheable } from '../wire/cacheMarks.ts'
import type { Picture } from '../wire/images.ts'
import type { Result, Said, Turn } from '../wire/lawful.ts'

type Block = Cacheable &
  (
    | { type: 'text'; text: string }
    | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }
    | { type: 'tool_use'; id: string; name: string; input: object }
    | { type: 'tool_result'; tool_use_id: string; content: Block[]; is_error: boolean }
    /** A block of the provider's own, as it came. */
    | Readonly<Record<string, unknown>>
  )

interface Message {
  role: 'user' | 'assistant'
  content: Block[]
}

export const messagesHeaders = ({ apiKey = '' }: StreamArgs) => ({
  'content-type': 'application/json',
  'x-api-key': apiKey,
  'anthropic-version': '2023-06-01',
})

/**
 * The body of a call. At most three places carry a cache mark: the stable part of the system prompt, the tools, and
 * the newest block, so that the conversation so far is a cached beginning for the next turn.
 */
export function messagesBody({ model, stable, dynamic, turns, tools, marked, effort, ...call }: Call) {
  const messages = toMessages(turns)
  const system = systemBlocks(stable, dynamic, marked)
  // Undefined members vanish when the body becomes JSON, so an empty system prompt, an empty tool
  // list or unset tuning is not sent at all.
  return {
    model,
    max_tokens: effort.limit,
    system: system.length > 0 ? system : undefined,
    messages: marked ? markNewest(messages) : messages,
    stream: true,
    tools: tools.length > 0 ? toolEntries(tools, marked) : undefined,
    ...effort.members,
    temperature: call.temperature,
    top_p: call.tuning.topP,
    stop_sequences: call.tuning.stop,
  }
}

/**
 * The changing part stands behind the marked one. In front of it, each change would make the
 * cached beginning useless.
 */
function systemBlocks(stable: string, dynamic: string, marked: boolean): Block[] {
  return [
    ...(stable ? [{ type: 'text', text: stable, ...(marked && { cache_control: CACHE_MARK }) }] : []),
    ...(dynamic ? [{ type: 'text', text: dynamic }] : []),
  ]
}

/**
 * A mark covers all that comes before it, so one on the last tool is enough for the whole list.
 */
const toolEntries = (tools: readonly ToolDef[], marked: boolean) =>
  tools.map(({ name, description, parameters }, index) => ({
    name,
    description,
    input_schema: parameters,
    cache_control: marked && index === tools.length - 1 ? CACHE_MARK : undefined,
  }))

/**
 * The block is replaced by a marked copy, because it may be the provider's own kept object, which
 * must not change. Without messages nothing happens.
 */
function markNewest(messages: Message[]): Message[] {
  const newest = messages.at(-1)?.content
  const block = newest?.pop()
  if (block) newest?.push({ ...block, cache_control: CACHE_MARK })
  return messages
}

/** The conversation with one message for neighbours of one role: results of tools are the user's. */
function toMessages(turns: readonly Turn[]): Message[] {
  const messages: Message[] = []
  // Empty content adds no message. An assistant turn without results therefore leaves its message
  // last, and a following assistant turn is joined to it.
  const add = (role: Message['role'], content: Block[]) => {
    const last = messages.at(-1)
    if (last?.role === role) last.content.push(...content)
    else if (content.length > 0) messages.push({ role, content })
  }
  for (const turn of turns) {
    if (turn.role === 'user') add('user', contentOf(turn))
    else {
      // The results go in directly after the calls they answer; a user turn that follows joins the
      // same message behind them.
      add('assistant', turn.said.map(blockOf))
      add('user', turn.results.map(resultBlock))
    }
  }
  // The protocol wants the user to speak first. This is checked after the loop, because an empty
  // user turn at the start leaves no message.
  if (messages[0]?.role === 'assistant')
    messages.unshift({ role: 'user', content: [{ type: 'text', text: '(conversation continues)' }] })
  return messages
}

/**
 * A part is a text, a call or a block of the provider's own. The last kind is recognised by
 * lacking the other two members and passes through unchanged.
 */
function blockOf(part: Said): Block {
  if ('text' in part) return { type: 'text', text: part.text }
  if (!('call' in part)) return part.own
  const { id, name, args } = part.call
  // Arguments are kept as text, but this protocol takes an object.
  return { type: 'tool_use', id, name, input: safeToolInput(args) }
}

const resultBlock = (result: Result): Block => ({
  type: 'tool_result',
  tool_use_id: result.callId,
  content: contentOf(result),
  is_error: result.isError,
})

/** A picture can speak for itself. */
const contentOf = ({ text, pictures }: { text: string; pictures: readonly Picture[] }): Block[] => [
  ...(text.trim() ? [{ type: 'text', text }] : []),
  ...pictures.map(({ mediaType, data }) => ({
    type: 'image',
    source: { type: 'base64', media_type: mediaType, data },
  })),
]
