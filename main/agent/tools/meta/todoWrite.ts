/*
 * Checks the whole list first and sends it out as a single event after the loop, so a failure at
 * the third item emits nothing, though two have passed.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { TodoItem } from '../../../../shared/session.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const STATUSES = ['pending', 'in_progress', 'completed'] as const satisfies TodoItem['status'][]

/** Replaces the list that the user sees. One bad item leaves the old list in place. */
export async function todoWrite({ todos }: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  if (!Array.isArray(todos)) return fail('todos must be an array of {id, content, status}.')
  const list: TodoItem[] = []
  for (const item of todos) {
    if (!isRecord(item) || typeof item.id !== 'string' || typeof item.content !== 'string')
      return fail('Each todo needs id (string) and content (string).')
    // Using find gives the status its literal type, and a value that is no string matches nothing.
    const status = STATUSES.find((each) => each === item.status)
    if (!status) return fail(`Invalid status "${item.status}" — use pending | in_progress | completed.`)
    // Only these three fields are copied; extra ones stay out of the event.
    list.push({ id: item.id, content: item.content, status })
  }
  // An empty array gets here too and empties the list.
  ctx.emit({ type: 'todo', todos: list })
  return ok(`Todo list updated (${list.length} ${list.length === 1 ? 'item' : 'items'})`)
}
