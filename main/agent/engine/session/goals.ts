import type { AgentEvent } from '../../../../shared/run/events.ts'
import type { TodoItem } from '../../../../shared/session.ts'
import { dropOldest } from '../../../services/dropOldest.ts'
import { logLine } from '../../../services/log/log.ts'
import { perSession } from '../../../services/perSession.ts'

/** What the user wants of a session, over as many runs as it takes. */
interface SessionGoal {
  goal: string
  /** From 0 to 100. */
  pct: number
  /** Null until the agent has written a todo list. */
  todos: { done: number; total: number } | null
  /** Turns since the goal was set. */
  turns: number
}

const MAX_SESSIONS = 100
/** Turns alone never prove that a goal is met. */
const MAX_GUESSED_PCT = 90

const goals = perSession<SessionGoal>()

/** Replaces the session's goal together with its progress. */
export function setSessionGoal(sessionId: string, text: string): void {
  const goal = text.trim()
  if (sessionId === '' || goal === '') return
  goals.set(sessionId, { goal, pct: 0, todos: null, turns: 0 })
  dropOldest(goals, MAX_SESSIONS)
  logLine('info', 'agent', `goal set (${sessionId}): ${goal.slice(0, 160)}`)
}

export function clearSessionGoal(sessionId: string): void {
  goals.delete(sessionId)
}

export function getSessionGoal(sessionId: string): { goal: string; pct: number } | { goal: null } {
  const found = goals.get(sessionId)
  return found ? { goal: found.goal, pct: found.pct } : { goal: null }
}

/** A todo list of the run tells how far its goal is. The next `emitGoalProgress` shows it. */
export function trackGoalTodos(sessionId: string, todos: readonly TodoItem[]): void {
  const goal = goals.get(sessionId)
  if (!goal || todos.length === 0) return
  const done = todos.filter((todo) => todo.status === 'completed').length
  goal.todos = { done, total: todos.length }
  goal.pct = Math.round((done * 100) / todos.length)
}

/** Counts a turn towards the session's goal and reports it. Without a goal nothing happens. */
export function emitGoalProgress(sessionId: string, emit: (event: AgentEvent) => void): void {
  const goal = goals.get(sessionId)
  if (!goal) return
  goal.turns += 1
  if (!goal.todos) goal.pct = Math.min(MAX_GUESSED_PCT, goal.turns * 5)
  const note = goal.todos
    ? `${goal.todos.done}/${goal.todos.total} todos complete`
    : `turn ${goal.turns} — no todo list yet`
  emit({ type: 'goal_progress', goal: goal.goal, pct: goal.pct, note })
}
