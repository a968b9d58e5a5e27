/*
 * Shows the share of completed tasks in one line, which opens onto the whole list. PlanDock only
 * decides whether there are tasks, so Dock can divide by their number without looking for 0. When
 * the list becomes empty Dock is unmounted, and the next list starts closed.
 */
import { ChevronRight, ListTodo } from 'lucide-react'
import { useState } from 'react'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { TodoList } from '../parts/TodoList.tsx'
import { Meter } from './GoalBanner.tsx'

/** How far the agent's own list of tasks has come. It opens onto the list. */
export function PlanDock() {
  // Gives a boolean, so a change within the list does not by itself draw this part again.
  const hasTodos = useAppStore((s) => s.todos.length > 0)
  return hasTodos ? <Dock /> : null
}

function Dock() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const todos = useAppStore((s) => s.todos)
  const [isOpen, setOpen] = useState(false)
  const done = todos.filter(({ status }) => status === 'completed').length
  // With 2 of 5 tasks completed this is 2/5, in the digits of the settings, and the meter stands
  // at 40.
  const count = digits(`${done}/${todos.length}`)
  const title = text({
    en: `Show plan · ${count} steps complete`,
    ar: `إظهار الخطة · ${count} خطوة منجزة`,
  })
  return (
    <section className="plan-dock">
      <button
        type="button"
        className="dock-line"
        aria-expanded={isOpen}
        title={title}
        onClick={() => setOpen(!isOpen)}
      >
        <ListTodo size={14} aria-hidden />
        <span>{t('tool.todo_write')}</span>
        <span className="dock-figure" dir="ltr">
          {count}
        </span>
        <Meter percent={Math.max(3, Math.round((done / todos.length) * 100))} />
        <ChevronRight size={13} className="caret" aria-hidden />
      </button>
      {isOpen && <TodoList todos={todos} />}
    </section>
  )
}
