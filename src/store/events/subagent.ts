/*
 * Folds one report of a subagent into its row in the conversation and, under the subagent's id,
 * into its latest figures, its list of steps and its tool calls. It only returns new rows and
 * state; the caller writes them to the store.
 */
import { mergeToolCalls } from '../conversation/subagents.ts'
import { cardOf } from './cards.ts'
import type { Effect } from './effect.ts'
import { appendReply } from './rows.ts'

const KEPT_STEPS = 60

/** Each subagent has one row, which tells how far it has come. */
export const subagentProgress: Effect<'subagent_progress'> = ({ rows, store }, event) => {
  const { id, label, done, total, toolCall } = event
  const progress = {
    done,
    total,
    ...(event.step !== undefined && { step: event.step }),
    ...(event.pct !== undefined && { pct: event.pct }),
  }
  const steps = store.subagentSteps[id] ?? []
  const last = steps.at(-1)
  // A report that repeats the last step, say 2 of 5 again, adds nothing to the list; a change of
  // pct alone does not count as new.
  const isNew = last?.done !== done || last.total !== total || last.step !== event.step

  // The fixed id lets the next report find this row and rewrite it where it stands.
  const rowId = `sys:subagent:${id}`
  const at = rows.findIndex((row) => row.id === rowId)
  const row = rows[at]
  const card = cardOf(event)
  return {
    rows: row
      ? rows.with(at, { ...row, content: card.content, timestamp: Date.now() })
      : appendReply(rows, { id: rowId, from: 'aside', ...card }),
    state: {
      subagentProgress: { ...store.subagentProgress, [id]: { label, ...progress } },
      subagentSteps: {
        ...store.subagentSteps,
        [id]: isNew ? [...steps, { at: Date.now(), ...progress }].slice(-KEPT_STEPS) : steps,
      },
      ...(toolCall && {
        subagentToolCalls: {
          ...store.subagentToolCalls,
          [id]: mergeToolCalls(store.subagentToolCalls[id], [toolCall]),
        },
      }),
    },
  }
}
