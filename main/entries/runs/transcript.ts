import { randomUUID } from 'node:crypto'
import type { AgentEvent } from '../../../shared/run/events.ts'
import type { ChatMessage, TodoItem } from '../../../shared/session.ts'

/** The conversation of a run that no window writes down. */
export interface Transcript {
  readonly rows: readonly ChatMessage[]
  readonly todos: readonly TodoItem[]
  readonly totals: { tokens: number; costUsd: number }
  /** What the user sends while the agent is at work. It stands where the agent has read it. */
  say(text: string): void
  /** Writes down what was said since, whether the agent has read it or will do so in its next run. */
  keepSaid(): void
  /** Writes down what an event tells. Notices, cards and progress are gone with their moment. */
  take(event: AgentEvent): void
}

/** Goes on from the rows that the run began with. */
export function openTranscript(begun: readonly ChatMessage[]): Transcript {
  const rows = [...begun]
  let todos: TodoItem[] = []
  let sent: string[] = []
  /** Of the turns that are over, where no event has told the sum of all. */
  const totals = { tokens: 0, costUsd: 0 }

  const add = (row: Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>) =>
    void rows.push({ id: randomUUID(), timestamp: Date.now(), from: 'engine', ...row })

  /** Rows that were handed out are left as they are. */
  function changeLast(change: Partial<ChatMessage>): void {
    const last = rows.pop()
    if (last) rows.push({ ...last, ...change })
  }
  function close(): void {
    if (rows.at(-1)?.streaming) changeLast({ streaming: false })
  }
  function keepSaid(): void {
    for (const content of sent) add({ role: 'user', kind: 'text', from: 'user', model: 'queued', content })
    sent = []
  }

  return {
    rows,
    get todos() {
      return todos
    },
    totals,
    say(text) {
      sent.push(text)
    },
    keepSaid,
    take(event) {
      switch (event.type) {
        case 'text_delta': {
          const last = rows.at(-1)
          if (last?.streaming) changeLast({ content: last.content + event.text })
          else add({ role: 'assistant', kind: 'text', content: event.text, streaming: true })
          return
        }
        case 'tool_start': {
          close()
          const { name, toolCallId, args, kept } = event
          const content = typeof args === 'string' ? args : JSON.stringify(args ?? {})
          add({ role: 'tool', kind: 'tool_call', toolName: name, toolCallId, content, ...(kept && { kept }) })
          return
        }
        case 'tool_result': {
          const { toolCallId, output, ok, refused } = event
          const call = rows.findLast((row) => row.kind === 'tool_call' && row.toolCallId === toolCallId)
          add({
            role: 'tool',
            kind: 'tool_result',
            toolCallId,
            ...(call?.toolName && { toolName: call.toolName }),
            content: output,
            resultOk: ok,
            ...(refused && { refused }),
          })
          return
        }
        case 'message_end': {
          const { usage } = event
          if (rows.at(-1)?.streaming) changeLast({ streaming: false, ...(usage && { usage }) })
          if (!usage) return
          const { runInput, runOutput, runCost } = usage
          const isSum = runInput !== undefined
          const tokens = isSum ? runInput + (runOutput ?? 0) : usage.inputTokens + usage.outputTokens
          totals.tokens = isSum ? tokens : totals.tokens + tokens
          totals.costUsd = isSum ? (runCost ?? 0) : totals.costUsd + usage.costUsd
          return
        }
        case 'queued_count':
          if (event.n > 0) return
          close()
          keepSaid()
          return
        case 'todo':
          todos = event.todos
          return
        case 'error':
          close()
          add({
            role: 'assistant',
            kind: 'text',
            content: event.message,
            model: 'error',
            ...(event.code && { code: event.code }),
          })
          return
        case 'aborted':
        case 'turn_end':
          close()
      }
    },
  }
}
