import { isRecord } from '../../../../shared/base/isRecord.ts'
import { GrowingText } from '../../../../shared/base/text.ts'
import type { Back } from '../../../../shared/models/providers.ts'
import type { StreamArgs } from '../types.ts'
import type { Said } from '../wire/lawful.ts'
import { recordOf } from '../wire/place.ts'
import type { Reading } from '../wire/reading.ts'

/*
 * What a provider hangs on its answers, and where that stands when it goes back. Each provider has a place of its own
 * for it (see `Back`); the rest of the message is the same for all.
 */

type Own = Readonly<Record<string, unknown>>

/** What one message holds beside its text and its calls. */
interface OwnMembers {
  message?: Own
  /** Stands before the text. */
  content?: readonly Own[]
  /** For each call what stands beside its function. */
  calls?: readonly (Own | undefined)[]
}

interface OwnSaid {
  /** Blocks of their own. */
  blocks: readonly Own[]
  /** One for each call. */
  calls: readonly (Own | undefined)[]
}

const WRITERS: Partial<Record<Back, (own: OwnSaid, standIn: string | undefined) => OwnMembers>> = {
  reasoning_content({ blocks, calls }, standIn) {
    const text = blocks.map((block) => block.reasoning_content).join('') || standIn
    return text && calls.length > 0 ? { message: { reasoning_content: text } } : {}
  },
  reasoning_details({ blocks }) {
    const details = blocks.flatMap((block) => block.reasoning_details)
    return details.length > 0 ? { message: { reasoning_details: details } } : {}
  },
  thinking_part: ({ blocks }) => ({ content: blocks }),
  extra_content({ calls }, standIn) {
    if (!standIn || calls.some(Boolean)) return { calls }
    return { calls: [{ extra_content: { google: { thought_signature: standIn } } }] }
  },
}

export function ownMembers(args: StreamArgs, said: readonly Said[]): Required<OwnMembers> {
  const { back, standIn } = recordOf(args)
  const own = {
    blocks: said.flatMap((part) => ('text' in part || 'call' in part ? [] : [part.own])),
    calls: said.flatMap((part) => ('call' in part ? [part.own] : [])),
  }
  return { message: {}, content: [], calls: [], ...WRITERS[back]?.(own, standIn) }
}

/** Takes from each event what its provider wants back. Calls bring theirs along themselves. */
export function ownReader(reading: Reading): (delta: Own) => void {
  const open = READERS[recordOf(reading.args).back]
  let take: ((delta: Own) => void) | undefined
  return (delta) => {
    take ??= open?.(reading)
    take?.(delta)
  }
}

const READERS: Partial<Record<Back, (reading: Reading) => (delta: Own) => void>> = {
  reasoning_content({ parts }) {
    const text = new GrowingText()
    parts.push({ at: 0, kind: 'own', own: () => (String(text) ? { reasoning_content: String(text) } : null) })
    return ({ reasoning_content: piece }) => {
      if (typeof piece === 'string') text.add(piece)
    }
  },
  reasoning_details({ parts }) {
    const details: Own[] = []
    parts.push({
      at: 0,
      kind: 'own',
      own: () => (details.length > 0 ? { reasoning_details: details } : null),
    })
    return ({ reasoning_details: pieces }) => {
      for (const piece of Array.isArray(pieces) ? pieces : []) addDetail(details, piece)
    }
  },
  thinking_part({ parts }) {
    const text = new GrowingText()
    parts.push({
      at: 0,
      kind: 'own',
      own: () =>
        String(text) ? { type: 'thinking', thinking: [{ type: 'text', text: String(text) }] } : null,
    })
    return ({ content }) => text.add(thinkingIn(content))
  },
}

/** A text comes in many pieces, and its signature with the last of them; whatever is sealed comes whole. */
function addDetail(details: Own[], piece: Own) {
  const last = details.at(-1)
  const member = GROWING[String(piece.type)]
  const goesOn = last?.type === piece.type && last?.index === piece.index && !last?.signature
  if (!member || !last || !goesOn) return void details.push(piece)
  const news = Object.fromEntries(Object.entries(piece).filter(([, value]) => value !== null))
  details[details.length - 1] = { ...last, ...news, [member]: `${last[member] ?? ''}${piece[member] ?? ''}` }
}

const GROWING: Readonly<Record<string, string>> = {
  'reasoning.text': 'text',
  'reasoning.summary': 'summary',
}

/** The answer's text in `content`, which is a text or a list of parts. */
export function answerIn(content: unknown): string {
  if (typeof content === 'string') return content
  return Array.isArray(content)
    ? content.map((part) => (part?.type === 'text' ? textOf(part) : '')).join('')
    : ''
}

/** The reasoning among the parts of `content`. */
export function thinkingIn(content: unknown): string {
  if (!Array.isArray(content)) return ''
  const parts = content.flatMap((part) => (part?.type === 'thinking' ? part.thinking : []))
  return parts.map(textOf).join('')
}

const textOf = (part: unknown): string => (isRecord(part) && typeof part.text === 'string' ? part.text : '')
