/*
 * Turns the current folder into a row of buttons, from the project's root down to the folder
 * itself, and reports clicks to its caller without keeping state.
 */
import { ChevronRight, Folder } from 'lucide-react'
import { Fragment } from 'react'
import { useT } from '../../hooks/useT.ts'
import { joinWorkspacePath, leafName, pathRelativeTo } from '../../lib/paths.ts'

interface BreadcrumbProps {
  root: string
  currentDir: string | null
  onReveal: (path: string) => void
  /** Back to the project itself. */
  onReset: () => void
}

/** The folder that the user is in, and those above it. */
export function Breadcrumb({ root, currentDir, onReveal, onReset }: BreadcrumbProps) {
  const t = useT()
  const way = currentDir ? pathRelativeTo(currentDir, root) : ''
  // A way equal to the folder's own path was not shortened, so the folder lies outside the root
  // and only the root button shows. Without a folder the way is empty, and filter drops the one
  // empty piece that split makes of it.
  const names = way === currentDir ? [] : way.split(/[/\\]/).filter(Boolean)
  return (
    <nav className="tree-crumbs" aria-label={t('pf.breadcrumb')} dir="ltr">
      <button
        type="button"
        title={root}
        aria-current={names.length === 0 ? 'page' : undefined}
        onClick={onReset}
      >
        <Folder size={13} aria-hidden />
        {root ? leafName(root) : t('ws.noWorkspace')}
      </button>
      {names.map((name, at) => {
        // For "src/lib/ui", the button at 1 joins the root with "src" and "lib".
        const path = joinWorkspacePath(root, ...names.slice(0, at + 1))
        return (
          <Fragment key={path}>
            <ChevronRight size={11} aria-hidden />
            <button
              type="button"
              aria-current={at === names.length - 1 ? 'page' : undefined}
              onClick={() => onReveal(path)}
            >
              {name}
            </button>
          </Fragment>
        )
      })}
    </nav>
  )
}
