/*
 * Draws the opened part of a card: the arguments, a button that copies them, and a diff when the
 * call changes text. The parsed `args` feed the views, while `raw` goes to the copy button alone,
 * so the copy is the text as it was sent.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { TodoItem } from '../../../../shared/session.ts'
import { useT } from '../../../hooks/useT.ts'
import { DiffView } from '../../diff/DiffView.tsx'
import { diffTextsFromToolArgs } from '../../diff/toolTexts.ts'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { TodoList } from '../parts/TodoList.tsx'
import { ArgumentsView } from './ArgumentsView.tsx'

interface Props {
  tool: string
  args: Record<string, unknown>
  /** The arguments as they were sent. */
  raw: string
}

/** What a call was given, and what it changes. */
export function ToolDrawer({ tool, args, raw }: Props) {
  const t = useT()
  // Entries that fail `isTodo` are dropped. If none is left, the plan falls back to the plain list
  // of arguments below.
  const todos = tool === 'todo_write' && Array.isArray(args.todos) ? args.todos.filter(isTodo) : []
  // Shown in addition to the arguments, not in their place; without texts to compare, no diff is
  // drawn.
  const texts = diffTextsFromToolArgs(tool, args)
  return (
    <div className="tool-drawer">
      <div className="args-head">
        {t('tool.args')}
        <CopyButton text={() => raw} label={t('tool.copyArgs')} />
      </div>
      {todos.length > 0 ? <TodoList todos={todos} /> : <ArgumentsView args={args} />}
      {texts && <DiffView {...texts} path={typeof args.path === 'string' ? args.path : ''} />}
    </div>
  )
}

/** The model writes them, so they may be anything. */
const isTodo = (value: unknown): value is TodoItem =>
  isRecord(value) && typeof value.id === 'string' && typeof value.content === 'string'
