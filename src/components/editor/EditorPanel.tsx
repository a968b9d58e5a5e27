/*
 * Chooses what the editor area shows. Without tabs it is the start page of the workspace, or a
 * welcome when there is no workspace either; otherwise the tab strip stands above the path bar and
 * the code editor. The editor instance is held here, because the editor reports it through its
 * callback and the path bar beside it reads it.
 */
import './texts.ts'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { BrandMark } from '../ui/BrandMark.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { lazySurface } from '../ui/lazySurface.tsx'
import type { CodeView } from './CodeEditor.tsx'
import { EditorEmptyState } from './EditorEmptyState.tsx'
import { PathBar } from './PathBar.tsx'
import { noteOpen } from './recentPaths.ts'
import { TabStrip } from './TabStrip.tsx'

/**
 * Imported only when first drawn, so the start pages do not wait for the editor's code.
 */
const CodeEditor = lazySurface(async () => (await import('./CodeEditor.tsx')).CodeEditor)

/** The files that are open, and the one that is read or written. */
export function EditorPanel() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  // The mapping makes a new array each time; the shallow comparison keeps the old one while the
  // paths are equal. Typing in a file therefore neither redraws the panel nor runs the effect
  // below.
  const paths = useAppStore(useShallow((s) => s.tabs.map((tab) => tab.path)))
  const active = useAppStore((s) => s.activeTab)
  const [view, setView] = useState<CodeView | null>(null)
  useEffect(() => noteOpen(paths), [paths])

  if (paths.length === 0 && workspace) return <EditorEmptyState workspace={workspace} />
  if (paths.length === 0)
    return (
      <div className="editor-start">
        <EmptyState icon={<BrandMark size={46} />} title={t('welcome.title')} sub={t('welcome.sub')} />
      </div>
    )
  return (
    <section className="editor" aria-label={t('settings.nav.editor')}>
      <TabStrip paths={paths} active={active} />
      {active !== null && paths.includes(active) && (
        <>
          <PathBar path={active} view={view} />
          <CodeEditor path={active} onView={setView} />
        </>
      )}
    </section>
  )
}
