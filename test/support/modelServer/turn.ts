import type { ProviderId } from '../../../shared/models/providers.ts'

/** One piece, or several that arrive one after the other. */
export type Chunks = string | readonly string[]

export interface ScriptedCall {
  name: string
  /** An object, or the argument text itself: whole, cut into chunks, or damaged. */
  args?: Readonly<Record<string, unknown>> | Chunks
  /** "call_1", "call_2" and so on, unless the test needs its own. */
  id?: string
}

/** The figures as the protocol reports them: `messages` counts cached input apart, `chat` within the input. */
export interface ScriptedUsage {
  input: number
  output: number
  cacheRead?: number
  cacheWrite?: number
  /** The price as the router reports it, in dollars. */
  cost?: number
}

/** How the answer ends: whole; quietly, before its completion; with a lost connection; or never. */
export type Ending = 'whole' | 'cut' | 'broken' | 'silent'

/** What the model does when it is asked once. Plain data, so that another process can play it too. */
export interface Turn {
  /** A provider that thinks unasked says something of its own when there is none. An empty text is hidden thinking. */
  thinking?: Chunks
  text?: Chunks
  calls?: readonly ScriptedCall[]
  /** Estimated from the lengths when absent; `null` reports none. */
  usage?: ScriptedUsage | null
  /** The reason to stop, in the words of the protocol that asks. */
  stop?: string
  ending?: Ending
  /** Wait before each piece. */
  delayMs?: number
  /** What the model waits for after its first piece. Only for a server in the test's own process. */
  pause?: Promise<unknown>
  /** Events of the protocol as they are, in place of thinking, text and calls. */
  events?: readonly unknown[]
  /** A refusal in place of an answer. */
  error?: { status: number; body: unknown; headers?: Readonly<Record<string, string>> }
}

export const turn = {
  text: (text: Chunks, more: Turn = {}): Turn => ({ text, ...more }),

  tool: (name: string, args: ScriptedCall['args'] = {}, more: Turn = {}): Turn => ({
    calls: [{ name, args }],
    ...more,
  }),

  /** A message in the usual wrapping, or a body of the test's own. */
  error: (status: number, said: string | object = '', headers: Record<string, string> = {}): Turn => ({
    error: { status, headers, body: typeof said === 'string' ? { error: { message: said } } : said },
  }),

  /** The headers, perhaps some text, and then nothing more while the connection stays open. */
  silence: (text: Chunks = []): Turn => ({ text, ending: 'silent' }),

  /** The connection breaks after this text; without any, before a single byte of the answer. */
  broken: (text: Chunks = []): Turn => ({ text, ending: 'broken' }),
}

export const chunksOf = (chunks: Chunks | undefined): readonly string[] =>
  typeof chunks === 'string' ? [chunks] : (chunks ?? [])

export function argumentChunks({ args = {} }: ScriptedCall): readonly string[] {
  return typeof args === 'string' || isChunks(args) ? chunksOf(args) : [JSON.stringify(args)]
}

const isChunks = (value: object): value is readonly string[] => Array.isArray(value)

/** A turn as it is played: every call has its id, and the figures are settled. */
export interface PlayedTurn extends Turn {
  /** Of this server's turns. */
  number: number
  provider: ProviderId
  model: string
  calls: readonly (ScriptedCall & { id: string })[]
  usage: ScriptedUsage | null
  /** Writes down what the provider wants to see again: this text, or a seal that is made here. */
  seal(text?: string, more?: Partial<Sealed>): string
}

/** A part of an answer that the provider reads again when it comes back. It may go to nobody else. */
export interface Sealed {
  by: ProviderId
  model: string
  /** The request that was answered with it, counted from 1. */
  number: number
  text: string
  /** The first call of the turn. A turn without calls may be forgotten when the conversation is saved. */
  call: string | undefined
  /** Claude's alone: what stood before the block, and the kinds of blocks in its message. */
  boundTo?: string
  blocks?: string
  /** OpenAI's alone: the item, which is sealed more than once, and the items it has led to. */
  item?: string
  ledTo?: readonly string[]
}

/** What a protocol makes of it. An answer that does not end whole goes without its completion. */
export interface WireEvents {
  answer: unknown[]
  completion: unknown[]
}
