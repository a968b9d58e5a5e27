/*
 * Turns stored chat rows into the messages that a provider receives. The rows go in order to one
 * `Conversation`, which is asked for the result after the last of them. User rows first have their
 * mentions expanded and their images resolved.
 */
import type { ChatMessage } from '../../../../shared/session.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { Conversation } from './conversation.ts'
import { resolveImages } from './images.ts'
import { expandMentions } from './mentions.ts'

type UserMessage = Extract<ProviderMessage, { role: 'user' }>

/** The conversation as the page keeps it, in the form that the model reads. Never fails. */
export async function toProviderMessages(
  rows: readonly ChatMessage[],
  workspace: string,
): Promise<ProviderMessage[]> {
  const talk = new Conversation()
  for (const row of rows) {
    if (row.kind === 'notice' || (row.role === 'assistant' && row.model === 'error')) continue
    // Tool rows are taken before the test for blank text, so one with empty content still reaches
    // the conversation.
    if (row.kind === 'tool_call') talk.call(row)
    else if (row.kind === 'tool_result') talk.result(row)
    else if (!row.content?.trim()) continue
    else if (row.role === 'assistant') talk.say(row.content)
    else if (row.role === 'user') talk.ask(await userMessage(row, workspace))
  }
  return talk.messages()
}

async function userMessage({ content, images }: ChatMessage, workspace: string): Promise<UserMessage> {
  const mentions = expandMentions(content, workspace)
  // The row's own images come before those found through mentions.
  const urls = await resolveImages([...(images ?? []), ...mentions.images], workspace)
  return { role: 'user', text: mentions.text, ...(urls.length > 0 && { images: urls }) }
}
