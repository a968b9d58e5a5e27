import type { ChatMessage } from '../../../../shared/session.ts'
import { INTERRUPTED_RESULT } from '../../prompts/engineTexts.ts'
import type { ProviderMessage, ProviderToolCall } from '../../providers/types.ts'
import { resolveImages } from './images.ts'
import { expandMentions } from './mentions.ts'

type UserMessage = Extract<ProviderMessage, { role: 'user' }>
type ToolResult = Extract<ProviderMessage, { role: 'tool_result' }>

/** The conversation as the page keeps it, in the form that the model reads. Never fails. */
export async function toProviderMessages(
  rows: readonly ChatMessage[],
  workspace: string,
): Promise<ProviderMessage[]> {
  const talk = new Conversation()
  for (const row of rows) {
    if (row.kind === 'notice' || (row.role === 'assistant' && row.model === 'error')) continue
    if (row.kind === 'tool_call') talk.call(row)
    else if (row.kind === 'tool_result') talk.result(row)
    else if (!row.content?.trim()) continue
    else if (row.role === 'assistant') talk.say(row.content)
    else if (row.role === 'user') talk.ask(await userMessage(row, workspace))
  }
  return talk.messages()
}

async function userMessage({ content, images }: ChatMessage, workspace: string): Promise<UserMessage> {
  const text = await expandMentions(content, workspace)
  const urls = await resolveImages(images ?? [], workspace)
  return { role: 'user', text, ...(urls.length > 0 && { images: urls }) }
}

/**
 * A provider takes the results of a message's calls only right behind that message, and one for each call. On the page
 * other rows may stand between them, and a call that was interrupted has none.
 */
class Conversation {
  private readonly spoken: Exclude<ProviderMessage, ToolResult>[] = []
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

  /** Calls belong to the message before them, until the first of them is answered. */
  call({ toolCallId: id, toolName: name, content }: ChatMessage): void {
    if (!id || !name) return
    const call = { id, name, args: content || '{}' }
    const last = this.spoken.at(-1)
    if (last?.role === 'assistant' && !last.toolCalls?.some((earlier) => this.results.has(earlier)))
      last.toolCalls = [...(last.toolCalls ?? []), call]
    else this.spoken.push({ role: 'assistant', toolCalls: [call] })
    this.open.set(id, call)
  }

  result({ toolCallId: callId, content, resultOk }: ChatMessage): void {
    const call = callId && this.open.get(callId)
    if (!call) return
    this.results.set(call, {
      role: 'tool_result',
      callId,
      content: content ?? '',
      isError: resultOk === false,
    })
    this.open.delete(callId)
  }

  messages(): ProviderMessage[] {
    return this.spoken.flatMap((message) => {
      const calls = message.role === 'assistant' ? (message.toolCalls ?? []) : []
      return [message, ...calls.map((call) => this.results.get(call) ?? interrupted(call))]
    })
  }
}

const interrupted = ({ id }: ProviderToolCall): ToolResult => ({
  role: 'tool_result',
  callId: id,
  content: INTERRUPTED_RESULT,
  isError: true,
})
