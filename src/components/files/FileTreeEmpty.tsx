/*
 * Shows an icon, a title, a hint and perhaps an action; the status role lets screen readers
 * announce them without moving the focus.
 */
import type { ReactNode } from 'react'
import { EmptyState } from '../ui/EmptyState.tsx'

interface FileTreeEmptyProps {
  icon: ReactNode
  title: string
  hint: string
  action?: ReactNode
}

/** What stands in place of the tree. */
export const FileTreeEmpty = ({ icon, title, hint, action }: FileTreeEmptyProps) => (
  <div role="status" className="tree-empty">
    <EmptyState icon={icon} title={title} sub={hint}>
      {action}
    </EmptyState>
  </div>
)
