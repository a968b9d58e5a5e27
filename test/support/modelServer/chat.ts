import { argumentChunks, chunksOf, type PlayedTurn, type WireEvents } from './turn.ts'

/** A turn in the events of the chat-completions protocol. */
export function chatEvents({ model, thinking, text, calls, usage, stop }: PlayedTurn): WireEvents {
  const chunk = (choices: object[], more = {}) => ({
    id: 'chatcmpl-scripted',
    object: 'chat.completion.chunk',
    model,
    choices,
    ...more,
  })
  const delta = (delta: object, finish: string | null = null) =>
    chunk([{ index: 0, delta, finish_reason: finish }])

  const answer = [
    ...chunksOf(thinking).map((piece) => delta({ reasoning_content: piece })),
    ...chunksOf(text).map((piece) => delta({ content: piece })),
    ...calls.flatMap((call, index) => [
      delta({
        tool_calls: [{ index, id: call.id, type: 'function', function: { name: call.name, arguments: '' } }],
      }),
      ...argumentChunks(call).map((piece) =>
        delta({ tool_calls: [{ index, function: { arguments: piece } }] }),
      ),
    ]),
  ]
  const figures = usage && {
    prompt_tokens: usage.input,
    completion_tokens: usage.output,
    prompt_tokens_details: { cached_tokens: usage.cacheRead ?? 0 },
    ...(usage.cost === undefined ? {} : { cost: usage.cost }),
  }
  const completion = [
    delta({}, stop ?? (calls.length > 0 ? 'tool_calls' : 'stop')),
    ...(figures ? [chunk([], { usage: figures })] : []),
    '[DONE]',
  ]
  return { answer, completion }
}
