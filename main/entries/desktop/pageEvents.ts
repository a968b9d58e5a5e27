import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { platform } from '../../platform/index.ts'
import { notifyApprovalNeeded } from '../../services/notifications.ts'

const FLUSH_MS = 16

/** What the model has said since the last push. The page keeps answer and reasoning apart, so their order is free. */
const pending = { text_delta: '', think_delta: '' }
let timer: NodeJS.Timeout | null = null

/** Sends an event of a run to the page. Streamed pieces are joined: each push is the costliest step on their way. */
export function sendToPage(event: AgentEvent): void {
  if (event.type === 'text_delta' || event.type === 'think_delta') {
    pending[event.type] += event.text
    timer ??= setTimeout(flushToPage, FLUSH_MS).unref()
    return
  }
  flushToPage()
  push(event)
  if (event.type === 'approval_request') void notifyApprovalNeeded(event.title || 'Varova — approval needed')
}

export function flushToPage(): void {
  if (timer) clearTimeout(timer)
  timer = null
  for (const type of ['text_delta', 'think_delta'] as const) {
    const text = pending[type]
    pending[type] = ''
    if (text) push({ type, text })
  }
}

/** What has not been sent yet was meant for a page that is gone. */
export function dropForPage(): void {
  pending.text_delta = ''
  pending.think_delta = ''
}

const push = (event: AgentEvent) => platform().send(PUSHES.onAgentEvent, event)
