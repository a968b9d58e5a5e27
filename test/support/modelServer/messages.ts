/*
 * Plays a scripted turn as the stream of the messages protocol. Each block opens, sends its deltas
 * and closes under one index, and the closing events of the whole message are handed over apart,
 * as the completion. The blocks are put in order first and signed afterwards, because a signature
 * covers the kinds of all blocks in the turn.
 */
import { argumentChunks, chunksOf, type PlayedTurn, type WireEvents } from './turn.ts'

/** A turn in the events of the messages protocol. */
export function messagesEvents(turn: PlayedTurn): WireEvents {
  const { model, calls, usage, stop } = turn
  // The figures are split over the stream: input and cache counts go out with the start, beside a
  // fixed output count of 1, and the real output count follows in message_delta. A turn without
  // usage has the member in neither event.
  const started = usage && {
    input_tokens: usage.input,
    output_tokens: 1,
    cache_read_input_tokens: usage.cacheRead ?? 0,
    cache_creation_input_tokens: usage.cacheWrite ?? 0,
  }
  const message = { id: 'msg_scripted', type: 'message', role: 'assistant', model, content: [] }
  return {
    answer: [
      { type: 'message_start', message: { ...message, ...(started ? { usage: started } : {}) } },
      ...blocksOf(turn).flatMap(({ block, deltas }, index) => [
        { type: 'content_block_start', index, content_block: block },
        ...deltas.map((delta) => ({ type: 'content_block_delta', index, delta })),
        { type: 'content_block_stop', index },
      ]),
    ],
    completion: [
      {
        type: 'message_delta',
        delta: { stop_reason: stop ?? (calls.length > 0 ? 'tool_use' : 'end_turn') },
        ...(usage ? { usage: { output_tokens: usage.output } } : {}),
      },
      { type: 'message_stop' },
    ],
  }
}

interface PlayedBlock {
  block: { type: string; [member: string]: unknown }
  deltas: object[]
}

function blocksOf({ provider, thinking, text, calls, seal }: PlayedTurn): PlayedBlock[] {
  const words = chunksOf(text).map((piece) => ({ type: 'text_delta', text: piece }))
  // Only undefined leaves the thought out; an empty text still makes a thinking block.
  const thoughts: PlayedBlock[] = thinking === undefined ? [] : [thought(chunksOf(thinking))]
  // Claude thinks again before it acts, and shows nothing of it.
  const again = thoughts.length > 0 && words.length > 0 && calls.length > 0 && provider === 'anthropic'
  const blocks: PlayedBlock[] = [
    ...thoughts,
    ...(words.length > 0 ? [{ block: { type: 'text', text: '' }, deltas: words }] : []),
    ...(again ? [thought([]), { block: { type: 'redacted_thinking', data: seal() }, deltas: [] }] : []),
    ...calls.map((call) => ({
      block: { type: 'tool_use', id: call.id, name: call.name, input: {} },
      deltas: argumentChunks(call).map((piece) => ({ type: 'input_json_delta', partial_json: piece })),
    })),
  ]
  // Needs the finished list. Thinking, words and one call from anthropic give 'thinking text
  // thinking redacted_thinking tool_use', and both thinking blocks are sealed over that same text.
  const kinds = blocks.map(({ block }) => block.type).join(' ')
  for (const { block, deltas } of blocks) {
    // A redacted block is passed over, as it carries its seal in `data`.
    if (block.type !== 'thinking') continue
    const signature = provider === 'anthropic' ? seal(undefined, { blocks: kinds }) : 'scripted-signature'
    deltas.push({ type: 'signature_delta', signature })
  }
  return blocks
}

/**
 * Makes a new deltas array at each call, which matters because the signature is pushed onto it
 * later.
 */
const thought = (pieces: readonly string[]): PlayedBlock => ({
  block: { type: 'thinking', thinking: '', signature: '' },
  deltas: pieces.map((piece) => ({ type: 'thinking_delta', thinking: piece })),
})
