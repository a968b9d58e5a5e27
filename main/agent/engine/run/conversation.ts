import { goalMessage, INIT_PROMPT } from '../../prompts/engineTexts.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { getSessionGoal } from '../session/goals.ts'
import { drainSessionQueue, queueItemText } from '../session/queue.ts'
import { toProviderMessages } from '../transcript/toProviderMessages.ts'
import type { Run } from './run.ts'

/** The conversation as the first turn finds it. Empty only for a compact run that has nothing to fold. */
export async function openConversation(run: Run): Promise<ProviderMessage[]> {
  const { task, messages } = run.params
  const history = await toProviderMessages(messages, run.workspace)
  if (task === 'compact') return history
  if (task === 'init') return [asked(INIT_PROMPT), ...history]

  const conversation = [...queuedMessages(run), ...history]
  if (conversation.length === 0) conversation.push(asked('Hello.'))
  const { goal } = getSessionGoal(run.params.sessionId)
  return goal === null ? conversation : [...conversation, asked(goalMessage(goal))]
}

/** What the user sent while no run was there to take it. */
function queuedMessages({ params, sink }: Run): ProviderMessage[] {
  const items = drainSessionQueue(params.sessionId)
  if (items.length > 0) sink.emit({ type: 'queued_count', n: 0 })
  return items.map((item) => asked(queueItemText(item)))
}

const asked = (text: string): ProviderMessage => ({ role: 'user', text })
