import { type KeptPart, keptOf } from '../../../../shared/run/kept.ts'
import { safeToolArguments } from '../toolCalls.ts'
import type { ProviderMessage, ProviderToolCall, StreamArgs } from '../types.ts'
import { type Picture, parseDataUrl } from './images.ts'
import { digest, placeOf, recordOf } from './place.ts'
import type { Refused } from './refusals.ts'
import { wireName } from './tools.ts'

/*
 * The conversation as it may be sent. Whatever no provider takes is mended here, before any protocol writes it: names
 * and ids of a strange form, ids that come twice, blank texts, calls without a result and results without a call.
 */

/** One step of the conversation. The results of an answer's calls belong to it, one for each call and in their order. */
export type Turn =
  | { role: 'user'; text: string; pictures: readonly Picture[] }
  | { role: 'assistant'; said: readonly Said[]; results: readonly Result[] }

/** What the model said, in its order. `own` is the provider's part, which only the provider itself ever gets. */
export type Said = { text: string; own?: Own } | { call: ProviderToolCall; own?: Own } | { own: Own }

type Own = Readonly<Record<string, unknown>>

export interface Result {
  readonly callId: string
  text: string
  isError: boolean
  pictures: readonly Picture[]
}

export const STREAM_CONTINUE_HINT =
  'The previous response was interrupted mid-answer. CONTINUE EXACTLY where you left off — same task, same plan, no recap, and do not repeat any text already shown.'

/** The result of a call that never got one. */
export const INTERRUPTED_RESULT = '[interrupted — no result recorded]'
const EMPTY_RESULT = '(empty tool result)'
const UNSEEN_PICTURE = '[a picture that this model cannot see]'

export function lawfulTurns(args: StreamArgs, refused: Refused, hasTools: boolean): Turn[] {
  const turns: Turn[] = []
  const place = placeOf(args)
  const nameCall = callNames(recordOf(args).takes.callIds)
  /** The results that are still to come, by the ids of the conversation. */
  const waiting = new Map<string, Result>()

  for (const message of args.messages) {
    if (message.role === 'user') {
      const { text, pictures } = contentOf(message.text, message.images, refused)
      if (text.trim() || pictures.length > 0) turns.push({ role: 'user', text, pictures })
    } else if (message.role === 'tool_result') {
      const result = waiting.get(message.callId)
      waiting.delete(message.callId)
      if (!result) continue
      const { text, pictures } = contentOf(message.content, message.images, refused)
      Object.assign(result, { text: text.trim() ? text : EMPTY_RESULT, pictures })
      result.isError = message.isError ?? false
    } else {
      const results: Result[] = []
      const calls = (message.toolCalls ?? []).map((call) => {
        const result = { callId: nameCall(call.id), text: INTERRUPTED_RESULT, isError: true, pictures: [] }
        results.push(result)
        waiting.set(call.id, result)
        return { id: result.callId, name: wireName(call.name), args: safeToolArguments(call.args) }
      })
      turns.push(...answerTurns(saidIn(message, calls, place), results))
    }
  }
  const lawful = hasTools ? turns : turns.flatMap(withoutCalls)
  const last = lawful.at(-1)
  // No provider goes on from the model's own last word.
  if (last?.role !== 'assistant' || last.results.length > 0) return lawful
  return [...lawful, { role: 'user', text: 'Continue.', pictures: [] }]
}

/** An answer in the pieces in which it came. Its calls stand in the last one, since none is asked for twice. */
function answerTurns(pieces: readonly Said[][], results: readonly Result[]): Turn[] {
  return pieces.flatMap((piece, at): Turn[] => {
    // Reasoning that led to nothing is refused.
    const said = piece.slice(0, piece.findLastIndex((part) => 'text' in part || 'call' in part) + 1)
    const isLast = at === pieces.length - 1
    return [
      ...(said.length > 0 ? [{ role: 'assistant' as const, said, results: isLast ? results : [] }] : []),
      ...(isLast ? [] : [{ role: 'user' as const, text: STREAM_CONTINUE_HINT, pictures: [] }]),
    ]
  })
}

/** The message as its provider wrote it, where this is the same place; else its text and then its calls. */
function saidIn(
  { text = '', toolCalls = [], kept }: Extract<ProviderMessage, { role: 'assistant' }>,
  calls: readonly ProviderToolCall[],
  place: string,
): Said[][] {
  const own = kept?.by === place ? keptOf(kept, text, toolCalls)?.parts : undefined
  const parts: readonly KeptPart[] = own ?? [
    { text: text.length },
    ...toolCalls.map(({ id }) => ({ call: id })),
  ]
  const pieces: Said[][] = [[]]
  const waiting = [...calls]
  let rest = text
  for (const part of parts) {
    const piece = pieces.at(-1)
    const hung = part.own && { own: part.own }
    if ('broken' in part) pieces.push([])
    else if ('text' in part) {
      const words = rest.slice(0, part.text)
      rest = rest.slice(part.text)
      if (words.trim()) piece?.push({ text: words, ...hung })
    } else if ('call' in part) {
      const call = waiting.shift()
      if (call) piece?.push({ call, ...hung })
    } else piece?.push(part)
  }
  return pieces
}

function contentOf(text: string, images: readonly string[] = [], refused: Refused) {
  const pictures = images.flatMap((url) => parseDataUrl(url) ?? [])
  if (!refused.pictures || pictures.length === 0) return { text, pictures }
  return { text: [text, ...pictures.map(() => UNSEEN_PICTURE)].filter(Boolean).join('\n'), pictures: [] }
}

/** Gives each call an id of the provider's form that no other call has, the same in every request. */
function callNames(form: RegExp) {
  const taken = new Set<string>()
  return (id: string): string => {
    let name = id
    for (let more = 0; !form.test(name) || taken.has(name); more++) name = digest(`${id} ${more}`)
    taken.add(name)
    return name
  }
}

/**
 * Where no tools are offered, calls are refused too, or nobody reads them. They are told in words then: the calls in
 * the form that a model without native calls writes, and their results as the user's.
 */
function withoutCalls(turn: Turn): Turn[] {
  if (turn.role === 'user' || turn.results.length === 0) return [turn]
  const said = turn.said.flatMap((part): Said[] => {
    if ('text' in part) return [{ text: part.text }]
    return 'call' in part ? [{ text: writtenCall(part.call) }] : []
  })
  const names = turn.said.flatMap((part) => ('call' in part ? [part.call.name] : []))
  const results = turn.results.map(({ text }, at) => `[Result of ${names[at]}]\n${text}`)
  return [
    { role: 'assistant', said, results: [] },
    { role: 'user', text: results.join('\n\n'), pictures: turn.results.flatMap(({ pictures }) => pictures) },
  ]
}

const writtenCall = ({ name, args }: ProviderToolCall) =>
  `\n\`\`\`varova-tool\n${JSON.stringify({ tool: name, args: JSON.parse(args) })}\n\`\`\`\n`
