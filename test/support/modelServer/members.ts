/*
 * Finds the first member of a request body that its provider would not take. For the messages and
 * responses protocols, one fixed list is held against the top level of the body and nothing
 * deeper. For chat, an entry per provider widens or narrows the common lists, and tools, messages,
 * calls and content parts are checked too. The answer is a path into the body, which the rules of
 * refusal put into each provider's own words.
 */
import type { ProviderId } from '../../../shared/models/providers.ts'
import type { ModelRequest, RequestBody } from './request.ts'
import { thinks } from './thinking.ts'

/** The members that a provider knows beyond the common ones, and which of the common ones it does without. */
interface Takes {
  body?: readonly string[]
  /**
   * Taken out of COMMON before `body` is added, so it acts on the top level of the body alone.
   */
  without?: readonly string[]
  message?: readonly string[]
  call?: readonly string[]
  part?: readonly string[]
}

const COMMON = [
  ...['model', 'messages', 'stream', 'stream_options', 'max_tokens', 'temperature', 'top_p', 'stop'],
  ...['tools', 'tool_choice', 'parallel_tool_calls'],
]
const MESSAGE = ['role', 'content', 'name', 'tool_calls', 'tool_call_id']
const CALL = ['id', 'type', 'function']
const PART = ['type', 'text', 'image_url']

/**
 * Functions, because some answers hang on the request: deepseek drops the sampling members only
 * while it thinks, and qwen goes by the model's name.
 */
const CHAT: Partial<Record<ProviderId, (asked: ModelRequest) => Takes>> = {
  openrouter: () => ({
    body: ['cache_control', 'usage', 'reasoning'],
    message: ['cache_control', 'reasoning_details'],
    call: ['cache_control'],
    part: ['cache_control'],
  }),
  ollama: () => ({ body: ['reasoning_effort'], without: ['stream_options'] }),
  gemini: () => ({ body: ['reasoning_effort'], call: ['extra_content'] }),
  zai: () => ({ body: ['reasoning_effort', 'thinking', 'tool_stream'], message: ['reasoning_content'] }),
  deepseek: (asked) => ({
    body: ['reasoning_effort', 'thinking'],
    // They would do nothing, which nobody who has set them would expect.
    without: thinks(asked) ? ['temperature', 'top_p'] : [],
    message: ['reasoning_content'],
  }),
  xai: () => ({ body: ['reasoning_effort', 'max_completion_tokens'], without: ['max_tokens', 'stop'] }),
  moonshot: () => ({
    body: ['reasoning_effort', 'max_completion_tokens'],
    without: ['max_tokens', 'temperature', 'top_p'],
    message: ['reasoning_content'],
  }),
  qwen: ({ body }) => ({
    body: /coder/.test(body.model) ? [] : ['enable_thinking'],
    message: ['reasoning_content'],
  }),
  mistral: () => ({ body: ['reasoning_effort'], without: ['stream_options'], part: ['thinking'] }),
}

const MESSAGES = [
  ...['model', 'messages', 'system', 'max_tokens', 'stream', 'stop_sequences', 'temperature', 'top_p'],
  ...['tools', 'tool_choice', 'thinking', 'output_config'],
]
const RESPONSES = [
  ...['model', 'input', 'instructions', 'max_output_tokens', 'store', 'include', 'stream', 'stream_options'],
  ...['tools', 'tool_choice', 'parallel_tool_calls', 'reasoning', 'text', 'prompt_cache_key'],
]

export type Place = (string | number)[]

/** Where the first member stands that the provider does not know. */
export function strangeMember(asked: ModelRequest): Place | null {
  const { protocol, provider, body } = asked
  if (protocol === 'messages') return strangeIn([[[], body, MESSAGES]])
  // `messages` is let through because modelRequest puts an empty list of that name into every
  // body, even one that brings only `input`.
  if (protocol === 'responses') return strangeIn([[[], body, [...RESPONSES, 'messages']]])
  const takes = CHAT[provider]?.(asked)
  // A provider without an entry in CHAT has its chat requests left unchecked.
  return takes ? strangeIn(placesIn(body, takes)) : null
}

type Known = [place: Place, record: object, known: readonly string[]]

/**
 * Places are searched in the order given, and names in the order of the record. The doubled
 * brackets keep each path whole when flatMap flattens: `foo` in the third message gives
 * ['messages', 2, 'foo'].
 */
const strangeIn = (places: readonly Known[]): Place | null =>
  places
    .flatMap(([place, record, known]) =>
      Object.keys(record).flatMap((name) => (known.includes(name) ? [] : [[...place, name]])),
    )
    .at(0) ?? null

/**
 * The body comes first, then the tools, then each message followed by its calls and its parts, so
 * an unknown member at the top is reported before a deeper one. Tools share the list of the calls,
 * and what stands inside `function` is not looked at.
 */
function placesIn(body: RequestBody, takes: Takes): Known[] {
  const { without = [], message = [], call = [], part = [] } = takes
  const common = COMMON.filter((name) => !without.includes(name))
  return [
    [[], body, [...common, ...(takes.body ?? [])]],
    ...(body.tools ?? []).map((tool, at): Known => [['tools', at], tool, [...CALL, ...call]]),
    ...body.messages.flatMap((row, at): Known[] => [
      [['messages', at], row, [...MESSAGE, ...message]],
      ...(row.tool_calls ?? []).map(
        (one, index): Known => [['messages', at, 'tool_calls', index], one, [...CALL, ...call]],
      ),
      ...(Array.isArray(row.content) ? row.content : []).map(
        (one, index): Known => [['messages', at, 'content', index], one, [...PART, ...part]],
      ),
    ]),
  ]
}
