/*
 * Plays a scripted turn as the stream of the responses protocol. Every output item is prepared in
 * three stages, as begun, in pieces and done, and the stream is laid out from these. The closing
 * event repeats all finished items and is split off as the completion. Reasoning leads the output
 * but is built last, because its seal names the items behind it.
 */
import { argumentChunks, chunksOf, type PlayedTurn, type WireEvents } from './turn.ts'

/** A turn in the events of the responses protocol. */
export function responsesEvents(turn: PlayedTurn): WireEvents {
  const { model, usage, stop } = turn
  const items = itemsOf(turn)
  const response = { id: 'resp_scripted', object: 'response', model, status: 'in_progress', output: [] }
  // Cached tokens are a share of the input and are not added again: 100 in, 40 of them cached, and
  // 20 out make a total of 120.
  const figures = usage && {
    input_tokens: usage.input,
    input_tokens_details: { cached_tokens: usage.cacheRead ?? 0 },
    output_tokens: usage.output,
    output_tokens_details: { reasoning_tokens: 0 },
    total_tokens: usage.input + usage.output,
  }
  // Any stop reason makes the turn incomplete, and the reason is then passed on in
  // `incomplete_details`.
  const status = stop ? 'incomplete' : 'completed'
  const events = [
    { type: 'response.created', response },
    { type: 'response.in_progress', response },
    ...items.flatMap(({ begun, pieces, done }, output_index) => [
      { type: 'response.output_item.added', output_index, item: begun },
      ...pieces.map((piece) => ({ item_id: done.id, output_index, ...piece })),
      { type: 'response.output_item.done', output_index, item: done },
    ]),
    {
      type: `response.${status}`,
      response: {
        ...response,
        status,
        output: items.map(({ done }) => done),
        usage: figures,
        ...(stop ? { incomplete_details: { reason: stop } } : {}),
      },
    },
  ].map((event, sequence_number) => ({ ...event, sequence_number }))
  // Numbered before the split, so the completion carries on the count: a turn without items has 0
  // and 1 in the answer and 2 in the completion.
  return { answer: events.slice(0, -1), completion: events.slice(-1) }
}

/** An item as it begins, its pieces, and as it is when it is done. */
interface PlayedItem {
  begun: object
  pieces: object[]
  /**
   * Its id also goes out as `item_id` with every piece, so it must equal the id in `begun`.
   */
  done: { id: string; [member: string]: unknown }
}

function itemsOf({ number, thinking, text, calls, seal }: PlayedTurn): PlayedItem[] {
  const words = chunksOf(text)
  const id = `msg_${number}`
  const said = {
    type: 'message',
    id,
    role: 'assistant',
    phase: calls.length > 0 ? 'commentary' : 'final_answer',
  }
  const message: PlayedItem = {
    begun: { ...said, status: 'in_progress', content: [] },
    pieces: words.map((delta) => ({ type: 'response.output_text.delta', content_index: 0, delta })),
    done: {
      ...said,
      status: 'completed',
      content: [{ type: 'output_text', text: words.join(''), annotations: [] }],
    },
  }
  const acts = calls.map((call): PlayedItem => {
    // The item and the call have separate ids: a call 'a1' becomes item 'fc_a1', while its result
    // must name 'a1'.
    const item = { type: 'function_call', id: `fc_${call.id}`, call_id: call.id, name: call.name }
    const args = argumentChunks(call)
    return {
      begun: { ...item, status: 'in_progress', arguments: '' },
      pieces: [
        ...args.map((delta) => ({ type: 'response.function_call_arguments.delta', delta })),
        { type: 'response.function_call_arguments.done', arguments: args.join('') },
      ],
      done: { ...item, status: 'completed', arguments: args.join('') },
    }
  })
  // Without words there is no message item, and the calls move up to the first index.
  const items = [...(words.length > 0 ? [message] : []), ...acts]
  if (thinking === undefined) return items

  const thoughts = chunksOf(thinking)
  const reasoning = { type: 'reasoning', id: `rs_${number}` }
  // Needs the finished items. Turn 3 with words and a call 'a1' seals 'rs_3' as having led to
  // 'msg_3' and 'fc_a1'.
  const sealed = () => seal(undefined, { item: reasoning.id, ledTo: items.map(({ done }) => done.id) })
  // A thought without pieces still yields a reasoning item, with an empty summary and its sealed
  // content.
  const summary = thoughts.length > 0 ? [{ type: 'summary_text', text: thoughts.join('') }] : []
  return [
    {
      // Sealed anew in each event.
      begun: { ...reasoning, summary: [], encrypted_content: sealed() },
      pieces: thoughts.map((delta) => ({
        type: 'response.reasoning_summary_text.delta',
        summary_index: 0,
        delta,
      })),
      done: { ...reasoning, summary, encrypted_content: sealed() },
    },
    ...items,
  ]
}
