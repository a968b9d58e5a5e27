import { Check } from 'lucide-react'
import type { TodoItem } from '../../../../shared/session.ts'
import { ProgressRing } from './ProgressRing.tsx'

export function TodoList({ todos }: { todos: readonly TodoItem[] }) {
  // Only 'completed' counts as done; an item of another status still counts in the total.
  const done = todos.filter((todo) => todo.status === 'completed').length
  return (
    <div className="todo-list">
      <div className="todo-head" dir="ltr" aria-hidden>
        <ProgressRing done={done} total={todos.length} />
        {done}/{todos.length}
      </div>
      <ul>
        {todos.map((todo) => (
          <li key={todo.id} className={`todo is-${todo.status}`}>
            <span className="todo-mark" aria-hidden>
              {todo.status === 'completed' && <Check size={12} />}
            </span>
            <span className="todo-text" dir="auto" title={todo.content}>
              {todo.content}
            </span>
          </li>
        ))}
      </ul>
    </div>
  )
}
