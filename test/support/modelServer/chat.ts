/*
 * Turns a played turn into streamed chat chunks, shaped by the provider's habits for reasoning,
 * signatures and token figures. Reasoning comes first, then text, then tool calls; the finish
 * reason and the figures are kept apart in `completion`, so that a caller can leave them out and
 * play a stream that stops early. Signatures are made through `seal` while the events are built,
 * before any is sent.
 */
import type { ProviderId } from '../../../shared/models/providers.ts'
import { argumentChunks, chunksOf, type PlayedTurn, type ScriptedUsage, type WireEvents } from './turn.ts'

/** A turn in the events of the chat-completions protocol. */
export function chatEvents(turn: PlayedTurn): WireEvents {
  const { provider, model, text, calls, usage, stop, seal } = turn
  const chunk = (choices: object[], more = {}) => ({
    id: 'chatcmpl-scripted',
    object: 'chat.completion.chunk',
    model,
    choices,
    ...more,
  })
  // `finish_reason` stays null on each piece of the answer; only the last chunk carries a reason.
  const delta = (delta: object, finish: string | null = null) =>
    chunk([{ index: 0, delta, finish_reason: finish }])

  // A call opens with its id, name and empty arguments. The later pieces carry only `index`, so a
  // client has to join them by that number.
  const answer = [
    ...thoughtsOf(turn).map((thought) => delta(thought)),
    ...chunksOf(text).map((piece) => delta({ content: piece })),
    ...calls.flatMap((call, index) => [
      delta({
        tool_calls: [
          {
            index,
            id: call.id,
            type: 'function',
            function: { name: call.name, arguments: '' },
            // Gemini signs the first call for all of them.
            ...(provider === 'gemini' && index === 0
              ? { extra_content: { google: { thought_signature: seal() } } }
              : {}),
          },
        ],
      }),
      ...argumentChunks(call).map((piece) =>
        delta({ tool_calls: [{ index, function: { arguments: piece } }] }),
      ),
    ]),
  ]
  // Without usage there are no figures, and the stream then ends without a usage chunk.
  const figures = usage && (FIGURES[provider] ?? plainFigures)(usage)
  const last = { index: 0, delta: {}, finish_reason: stop ?? (calls.length > 0 ? 'tool_calls' : 'stop') }
  // Moonshot gets its figures inside the last choice. For the others they follow the finish reason
  // in a chunk of their own with no choices, so a client that stops reading at the finish reason
  // misses them.
  const completion =
    provider === 'moonshot' && figures
      ? [chunk([{ ...last, usage: figures }]), '[DONE]']
      : [chunk([last]), ...(figures ? [chunk([], { usage: figures })] : []), '[DONE]']
  return { answer, completion }
}

/** The pieces of the reasoning, each as a delta in the provider's own form. */
function thoughtsOf({ provider, thinking, seal }: PlayedTurn): object[] {
  if (thinking === undefined || provider === 'gemini') return []
  const pieces = chunksOf(thinking)
  if (provider === 'openrouter') {
    const detail = { type: 'reasoning.text', format: 'anthropic-claude-v1', index: 0 }
    // The same piece stands in both fields. The signature and the encrypted block each take a seal
    // of their own, so one turn adds two records.
    return [
      ...pieces.map((text) => ({ reasoning: text, reasoning_details: [{ ...detail, text }] })),
      { reasoning_details: [{ ...detail, signature: seal() }] },
      { reasoning_details: [{ type: 'reasoning.encrypted', data: seal(), id: 'rs_1', index: 1 }] },
    ]
  }
  // These forms have no signature, so the reasoning itself is recorded as what was said; empty
  // reasoning leaves no record.
  if (pieces.join('')) seal(pieces.join(''))
  if (provider === 'ollama') return pieces.map((reasoning) => ({ reasoning }))
  if (provider === 'mistral')
    return pieces.map((text) => ({ content: [{ type: 'thinking', thinking: [{ type: 'text', text }] }] }))
  return pieces.map((piece) => ({ reasoning_content: piece }))
}

const plainFigures = ({ input, output, cacheRead = 0, cost }: ScriptedUsage) => ({
  prompt_tokens: input,
  completion_tokens: output,
  prompt_tokens_details: { cached_tokens: cacheRead },
  ...(cost === undefined ? {} : { cost }),
})

/** The reasoning, here half of the output, stands in the total alone. */
const figuresWithTotal = (usage: ScriptedUsage) => ({
  ...plainFigures(usage),
  completion_tokens: Math.ceil(usage.output / 2),
  total_tokens: usage.input + usage.output,
})

const figuresWith =
  (cached: string) =>
  ({ input, output, cacheRead = 0 }: ScriptedUsage) => ({
    prompt_tokens: input,
    completion_tokens: output,
    total_tokens: input + output,
    [cached]: cacheRead,
  })

const FIGURES: Partial<Record<ProviderId, (usage: ScriptedUsage) => object>> = {
  gemini: figuresWithTotal,
  xai: figuresWithTotal,
  deepseek: figuresWith('prompt_cache_hit_tokens'),
  moonshot: figuresWith('cached_tokens'),
  mistral: figuresWith('num_cached_tokens'),
}
