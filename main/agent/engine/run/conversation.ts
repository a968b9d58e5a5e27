import { goalMessage, INIT_PROMPT } from '../../prompts/engineTexts.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { takeQueue } from '../loop/queued.ts'
import { getSessionGoal } from '../session/goals.ts'
import { toProviderMessages } from '../transcript/toProviderMessages.ts'
import type { Run } from './run.ts'

/** The conversation as the first turn finds it. Empty only for a compact run that has nothing to fold. */
export async function openConversation(run: Run): Promise<ProviderMessage[]> {
  const { task, messages } = run.params
  const history = await toProviderMessages(messages, run.workspace)
  if (task === 'compact') return history
  if (task === 'init') return [asked(INIT_PROMPT), ...history]

  const waiting = takeQueue(run).map(asked)
  // Sent while no run was there to take it, so it stands where it was sent: before what this run is asked for. When
  // nothing was said since, it is what this run is for.
  const isAsked = history.at(-1)?.role === 'user'
  const conversation = history.toSpliced(isAsked ? -1 : history.length, 0, ...waiting)
  if (conversation.length === 0) conversation.push(asked('Hello.'))
  const { goal } = getSessionGoal(run.params.sessionId)
  return goal === null ? conversation : [...conversation, asked(goalMessage(goal))]
}

const asked = (text: string): ProviderMessage => ({ role: 'user', text })
