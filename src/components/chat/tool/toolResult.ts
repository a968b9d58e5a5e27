import type { ChatMessage } from '../../../../shared/session.ts'

export type CallStatus = 'running' | 'stopped' | 'done' | 'denied' | 'error'

/** `isAtWork`: the run of the call still goes on. */
export function callStatus(result: ChatMessage | undefined, isAtWork: boolean): CallStatus {
  if (!result) return isAtWork ? 'running' : 'stopped'
  if (result.resultOk !== false) return 'done'
  return isRefusal(result) || result.content.includes('denied') ? 'denied' : 'error'
}

/** The user said no, or their mode did: there is nothing to mend. Older rows tell it by their words alone. */
export const isRefusal = ({ refused, content }: ChatMessage): boolean =>
  refused === true || content.startsWith('User denied')

/** An answer that tells the user no more than they have said themselves. The rest of it is for the model. */
export const isUsersNo = ({ content }: ChatMessage): boolean => content.startsWith('User denied this action')

/** The number that a command ended with. The last one counts: what stands before it was printed by the command. */
export function exitCode({ content, resultOk }: ChatMessage): string | undefined {
  const codes = content.slice(-300).matchAll(/exit(?:\s*code)?(?:\s*:)?\s*(-?\d+)/gi)
  return [...codes].at(-1)?.[1] ?? (resultOk === true ? '0' : undefined)
}

export const countFilledLines = (text: string): number =>
  text.split('\n').filter((line) => line.trim()).length

/** The first picture that a browser tool has written into its output. */
export const screenshotIn = (text: string): string | undefined =>
  text.match(/data:image\/(?:png|jpe?g|webp|gif);base64,[A-Za-z0-9+/=]{128,}/i)?.[0]
