/*
 * Builds the headers and the JSON body of a chat-completions call. `chatBody` joins the system
 * messages, the turns and the tools with the settings already worked out in `Call`, and the
 * provider's record decides which names and extras are used. Each turn becomes one or more
 * messages in order, and `ownMembers` adds to an assistant message what its provider wants back.
 * Nothing is stored between calls.
 */
import type { ToolDef } from '../../../../shared/tools/types.ts'
import type { StreamArgs } from '../types.ts'
import type { Call } from '../wire/ask.ts'
import { CACHE_MARK, type Cacheable } from '../wire/cacheMarks.ts'
import type { Picture } from '../wire/images.ts'
import type { Turn } from '../wire/lawful.ts'
import { recordOf } from '../wire/place.ts'
import { ownMembers } from './own.ts'

type Part = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } } | object

export type Message = Cacheable &
  (
    | { role: 'system' | 'user'; content: string | Part[] }
    | { role: 'assistant'; content: string | Part[]; tool_calls?: object[] }
    | { role: 'tool'; tool_call_id: string; content: string | Part[] }
  )

export const chatHeaders = (args: StreamArgs): Record<string, string> => ({
  'content-type': 'application/json',
  ...(args.apiKey ? { authorization: `Bearer ${args.apiKey}` } : {}),
  ...recordOf(args).takes.headers,
})

/** The body of a call. */
export function chatBody(args: StreamArgs, call: Call) {
  const { takes } = recordOf(args)
  const { effort, marked, tools, tuning } = call
  // The order of the spreads matters: `effort.members` can replace the temperature above it, and
  // `takes.extra` comes last and wins over everything. Members left undefined vanish when the body
  // is turned into JSON.
  return {
    model: call.model,
    messages: [...systemMessages(call), ...toMessages(args, call.turns)],
    stream: true,
    cache_control: marked ? CACHE_MARK : undefined,
    stream_options: takes.streamOptions,
    [takes.limit]: effort.limit,
    temperature: call.temperature,
    ...effort.members,
    top_p: tuning.topP,
    stop: tuning.stop,
    ...(tools.length > 0 && {
      tools: toolEntries(tools, marked),
      tool_choice: 'auto',
      parallel_tool_calls: tuning.parallelToolCalls,
      ...takes.withTools,
    }),
    ...takes.extra,
  }
}

/**
 * The mark covers what stands before it, so one on the last tool takes in the whole list.
 */
const toolEntries = (tools: readonly ToolDef[], marked: boolean) =>
  tools.map(({ name, description, parameters }, index) => ({
    type: 'function',
    function: { name, description, parameters },
    cache_control: marked && index === tools.length - 1 ? CACHE_MARK : undefined,
  }))

/** With marks the stable part of the system prompt is a message of its own; without, the prompt is one text. */
function systemMessages({ stable, dynamic, marked }: Call): Message[] {
  const texts = marked ? [stable, dynamic] : [[stable, dynamic].filter(Boolean).join('\n\n')]
  // An empty half gives no message. `stable` is marked only if a dynamic part follows it.
  return texts.filter(Boolean).map((content, at) => ({
    role: 'system',
    content,
    ...(marked && dynamic && at === 0 && { cache_control: CACHE_MARK }),
  }))
}

function toMessages(args: StreamArgs, turns: readonly Turn[]): Message[] {
  const { takes } = recordOf(args)
  const messages: Message[] = []
  for (const turn of turns) {
    if (turn.role === 'user') {
      const last = messages.at(-1)
      // Some providers accept no user message straight after a result. There the user's text and
      // pictures are added to that tool message.
      if (last?.role !== 'tool' || takes.userAfterResult) messages.push(userMessage(turn.text, turn.pictures))
      else last.content = [...partsOf(last.content), ...partsOf(turn.text), ...turn.pictures.map(pictureOf)]
      continue
    }
    messages.push(assistantMessage(args, turn.said))
    for (const { callId, text } of turn.results)
      messages.push({ role: 'tool', tool_call_id: callId, content: text })
    // Pictures wait until every result of the turn is out, because a user message between two
    // results would part the second from its call.
    const pictures = turn.results.flatMap((result) => result.pictures)
    const last = messages.at(-1)
    // If there are pictures there was a result, so `last` is the turn's final tool message.
    if (pictures.length === 0 || !last) continue
    if (takes.userAfterResult) messages.push(userMessage(PICTURES_ABOVE, pictures))
    else last.content = [...partsOf(last.content), ...pictures.map(pictureOf)]
  }
  return messages
}

/** A result holds text only, so its picture comes behind it. */
const PICTURES_ABOVE = 'What the tools above have shown:'

const pictureOf = ({ url }: Picture): Part => ({ type: 'image_url', image_url: { url } })

/**
 * An empty text gives no part at all, not a part with an empty text.
 */
const partsOf = (content: string | Part[]): Part[] =>
  typeof content === 'string' ? (content ? [{ type: 'text', text: content }] : []) : content

const userMessage = (text: string, pictures: readonly Picture[]): Message => ({
  role: 'user',
  content: pictures.length > 0 ? [...partsOf(text), ...pictures.map(pictureOf)] : text,
})

function assistantMessage(args: StreamArgs, said: Extract<Turn, { role: 'assistant' }>['said']): Message {
  const text = said.map((part) => ('text' in part ? part.text : '')).join('')
  const { message, content, calls } = ownMembers(args, said)
  // Taken from `said` in the same order as `calls`, so `calls[at]` belongs to the entry at `at`.
  // `calls` may be shorter, and spreading undefined adds nothing.
  const entries = said.flatMap((part) => ('call' in part ? [part.call] : []))
  return {
    role: 'assistant',
    content: content.length > 0 ? [...content, ...partsOf(text)] : text,
    ...message,
    ...(entries.length > 0 && {
      tool_calls: entries.map(({ id, name, args }, at) => ({
        id,
        type: 'function',
        function: { name, arguments: args },
        ...calls[at],
      })),
    }),
  }
}
