/*
 * Builds the body of a streaming call over the responses protocol. The prepared call supplies the
 * content, and the record of the target decides what the limit is called and which extra members
 * go along. The turns are flattened into a single list of input items, in their order.
 */
import type { StreamArgs } from '../types.ts'
import type { Call } from '../wire/ask.ts'
import type { Picture } from '../wire/images.ts'
import type { Said, Turn } from '../wire/lawful.ts'
import { recordOf } from '../wire/place.ts'

/** A message, a call, the result of one, or reasoning: in this protocol all of them stand side by side. */
type Item = Readonly<Record<string, unknown>>

/**
 * Without tools, tool_choice and parallel_tool_calls stay out as well. takes.extra is spread last,
 * so it wins over a member of the same name.
 */
export function responsesBody(args: StreamArgs, { tools, effort, tuning, ...call }: Call) {
  const { takes } = recordOf(args)
  return {
    model: call.model,
    instructions: [call.stable, call.dynamic].filter(Boolean).join('\n\n') || undefined,
    input: call.turns.flatMap(toItems),
    stream: true,
    stream_options: takes.streamOptions,
    [takes.limit]: effort.limit,
    temperature: call.temperature,
    ...effort.members,
    top_p: tuning.topP,
    ...(tools.length > 0 && {
      tools: tools.map(({ name, description, parameters }) => ({
        type: 'function',
        name,
        description,
        parameters,
        // On unless it is switched off, and then hardly any schema is accepted.
        strict: false,
      })),
      tool_choice: 'auto',
      parallel_tool_calls: tuning.parallelToolCalls,
    }),
    ...takes.extra,
  }
}

/**
 * Results follow everything the assistant said, so an output never precedes its call.
 */
function toItems(turn: Turn): Item[] {
  if (turn.role === 'user') return [{ role: 'user', content: contentOf(turn.text, turn.pictures) }]
  return [
    ...turn.said.map(itemOf),
    ...turn.results.map(({ callId, text, pictures }) => ({
      type: 'function_call_output',
      call_id: callId,
      output: pictures.length > 0 ? contentOf(text, pictures) : text,
    })),
  ]
}

/**
 * A part with neither text nor call, such as sealed reasoning, goes back exactly as it was kept.
 */
function itemOf(part: Said): Item {
  if ('text' in part)
    return { role: 'assistant', content: [{ type: 'output_text', text: part.text }], ...part.own }
  if (!('call' in part)) return part.own
  const { id, name, args } = part.call
  return { type: 'function_call', call_id: id, name, arguments: args }
}

/**
 * Blank text gives no input_text, so a lone picture is sent without an empty companion.
 */
const contentOf = (text: string, pictures: readonly Picture[]): Item[] => [
  ...(text.trim() ? [{ type: 'input_text', text }] : []),
  ...pictures.map(({ url }) => ({ type: 'input_image', image_url: url })),
]
