import { charsSaid, type KeptTurn } from '../../../../shared/run/kept.ts'
import { splitPictures } from '../../../../shared/run/pictures.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { INTERRUPTED_RESULT } from '../../prompts/engineTexts.ts'
import type { ProviderMessage, ProviderToolCall } from '../../providers/types.ts'

type UserMessage = Extract<ProviderMessage, { role: 'user' }>
type AssistantMessage = Extract<ProviderMessage, { role: 'assistant' }>
type ToolResult = Extract<ProviderMessage, { role: 'tool_result' }>

/**
 * A provider takes the results of a message's calls only right behind that message, and one for each call. On the page
 * other rows may stand between them, and a call that was interrupted has none.
 */
export class Conversation {
  private readonly spoken: (UserMessage | AssistantMessage)[] = []
  private readonly results = new Map<ProviderToolCall, ToolResult>()
  /** The calls that still wait for their result. */
  private readonly open = new Map<string, ProviderToolCall>()

  ask(message: UserMessage): void {
    this.spoken.push(message)
  }

  /** The words of a turn may reach the page after its calls. */
  say(text: string): void {
    const last = this.spoken.at(-1)
    const isWordless = last?.role === 'assistant' && !last.text
    if (isWordless && last.toolCalls?.some((call) => !this.results.has(call))) last.text = text
    else this.spoken.push({ role: 'assistant', text })
  }

  call({ toolCallId: id, toolName: name, content, kept }: ChatMessage): void {
    if (!id || !name) return
    const call = { id, name, args: content || '{}' }
    const message = this.speakerOf(id, kept)
    message.toolCalls = [...(message.toolCalls ?? []), call]
    if (kept) message.kept = kept
    this.open.set(id, call)
  }

  result({ toolCallId: callId, content, resultOk }: ChatMessage): void {
    const call = callId && this.open.get(callId)
    if (!call) return
    const { text, images } = splitPictures(content ?? '')
    this.results.set(call, {
      role: 'tool_result',
      callId,
      content: text,
      isError: resultOk === false,
      ...(images.length > 0 && { images }),
    })
    this.open.delete(callId)
  }

  messages(): ProviderMessage[] {
    return this.spoken.flatMap((message) => {
      const calls = message.role === 'assistant' ? (message.toolCalls ?? []) : []
      return [message, ...calls.map((call) => this.results.get(call) ?? interrupted(call))]
    })
  }

  /**
   * The message that a call belongs to. Calls that ran one after another stand between their results, and the user may
   * have written meanwhile: what was kept of a turn tells its words and all its calls. Without that they are those
   * behind a message until the first of them is answered.
   */
  private speakerOf(id: string, kept: KeptTurn | undefined): AssistantMessage {
    const turn = this.spoken.findLast((message) => message.role === 'assistant')
    if (turn && (kept ? hasWordsOf(turn, kept) : isMissing(turn, id))) return turn

    const last = this.spoken.at(-1)
    const isOpen = (message: AssistantMessage) =>
      kept ? !message.toolCalls : !message.toolCalls?.some((earlier) => this.results.has(earlier))
    if (last?.role === 'assistant' && isOpen(last)) return last
    const fresh: AssistantMessage = { role: 'assistant' }
    this.spoken.push(fresh)
    return fresh
  }
}

const hasWordsOf = ({ text, toolCalls }: AssistantMessage, { parts }: KeptTurn): boolean =>
  !toolCalls && text?.length === charsSaid(parts)

/** The provider has named this call in the turn, and it has not come yet. */
const isMissing = ({ kept, toolCalls }: AssistantMessage, id: string): boolean =>
  kept?.parts.some((part) => 'call' in part && part.call === id) === true &&
  !toolCalls?.some((call) => call.id === id)

const interrupted = ({ id }: ProviderToolCall): ToolResult => ({
  role: 'tool_result',
  callId: id,
  content: INTERRUPTED_RESULT,
  isError: true,
})
