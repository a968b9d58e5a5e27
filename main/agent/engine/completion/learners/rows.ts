import { parseRecord } from '../../../../../shared/base/parseRecord.ts'
import { isTyped } from '../../../../../shared/run/rows.ts'
import { traitOf } from '../../../../../shared/tools/traits.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import { isForgetting } from '../../calls/evidence.ts'
import type { Run } from '../../run/run.ts'

/**
 * Finds what the user has typed of a message. Files that it names stand behind their words, the text of a command in
 * their place, and the engine speaks in their name too: none of that tells what the user likes.
 */
export function typedWords({ params, typed }: Run): (sent: string) => string {
  const texts = [...params.messages.filter(isTyped).map(({ content }) => content), ...typed.keys()]
  return (sent) => {
    const text = texts.find((each) => sent === each || sent.startsWith(`${each}\n\n[File @`))
    return text === undefined ? '' : (typed.get(text) ?? text)
  }
}

/** What was forgotten still stands before the next question, and would be learned anew. */
export function afterForgetting(conversation: readonly ProviderMessage[]): readonly ProviderMessage[] {
  const forgotten = conversation.findLastIndex((message) =>
    callsOf(message).some(({ name, args }) => name === 'remember' && isForgetting(name, parseRecord(args))),
  )
  if (forgotten < 0) return conversation
  const next = conversation.findIndex(({ role }, at) => at > forgotten && role === 'user')
  return next < 0 ? [] : conversation.slice(next)
}

/**
 * Whether an outsider may have written something of the conversation. The marks of the run tell more, but they know
 * nothing of earlier runs.
 */
export const holdsOutsideWords = ({ gates }: Run, conversation: readonly ProviderMessage[]): boolean =>
  gates.taint.wasActive() || conversation.some((message) => callsOf(message).some(readsOutside))

const readsOutside = ({ name }: { name: string }): boolean =>
  ['browse', 'mcp'].includes(traitOf(name).does) || OUTSIDE.has(name)

const OUTSIDE = new Set(['web_search', 'search_web', 'image_search', 'git_platform', 'pr_status'])

const callsOf = (message: ProviderMessage) => (message.role === 'assistant' ? (message.toolCalls ?? []) : [])
