/*
 * Draws the bar above the code: a path of folders that can be clicked, the language, the cursor,
 * the state of the text, and buttons to save and to switch the minimap. What concerns the tab
 * comes from the store by its path, while line count and cursor come straight from the editor's
 * events. Those events are heard in a small component of their own, so that moving the cursor
 * leaves the rest of the bar alone.
 */
import { ArrowLeft, ChevronRight, Map as MapIcon, Save } from 'lucide-react'
import { Fragment, useCallback, useSyncExternalStore } from 'react'
import { fields } from '../../../shared/settings/fields.ts'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useField } from '../../hooks/useField.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { leaveWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import type { CodeView } from './CodeEditor.tsx'
import { foldersBetween } from './foldersBetween.ts'
import { languageForPath } from './language.ts'
import { NOT_UTF8 } from './texts.ts'

interface PathBarProps {
  path: string
  /** Null until the editor is there. */
  view: CodeView | null
}

/** Where the file lies, where the cursor stands, and what state the text is in. */
export function PathBar({ path, view }: PathBarProps) {
  const t = useT()
  const text = useText()
  const workspace = useAppStore((s) => s.workspace)
  // Yields a boolean, so the bar is redrawn when the answer flips and not with every change to the
  // tabs. A path without a tab counts as unchanged.
  const isChanged = useAppStore((s) => s.tabs.some((tab) => tab.path === path && tab.dirty))
  const isReadOnly = useAppStore((s) => s.tabs.some((tab) => tab.path === path && tab.readOnly))
  const saveTab = useAppStore((s) => s.saveTab)
  const [hasMinimap, setMinimap] = useField(fields.minimap)
  // Undefined where there is no such view to go to; the link to the workspace is then left out.
  const toWorkspace = useViewOpener()('workspace')
  const folders = foldersBetween(path, workspace)

  // Sends out the folder first and opens the workspace view after it. Without an opener the event
  // still goes out, and nothing else happens.
  function reveal(folder: string): void {
    leaveWindowEvent('varova:files-reveal', { path: folder })
    toWorkspace?.()
  }
  return (
    <div className="path-bar">
      <nav dir="ltr" aria-label={t('ed.back')}>
        {workspace && toWorkspace && (
          <>
            <button type="button" title={`${t('ed.back')} · ${workspace}`} onClick={toWorkspace}>
              <ArrowLeft size={12} aria-hidden />
              <span>{leafName(workspace)}</span>
            </button>
            <Between />
          </>
        )}
        {folders.map((folder) => (
          <Fragment key={folder}>
            <button type="button" title={folder} onClick={() => reveal(folder)}>
              <span>{leafName(folder)}</span>
            </button>
            <Between />
          </Fragment>
        ))}
        <strong title={path}>{leafName(path)}</strong>
      </nav>
      <span className="spacer" />
      <span title={t('ed.lang')}>{languageForPath(path)}</span>
      {view && <Place view={view} />}
      {isReadOnly && <span className="chip chip-warn">{text(NOT_UTF8)}</span>}
      {isChanged && <span className="chip chip-warn">● {t('ed.dirty')}</span>}
      <IconButton
        aria-label={t('misc.save')}
        title={t('misc.save')}
        active={isChanged}
        onClick={() => void saveTab(path)}
      >
        <Save size={14} aria-hidden />
      </IconButton>
      <IconButton
        aria-label={t('editor.minimap')}
        title={t('editor.minimap')}
        aria-pressed={hasMinimap}
        active={hasMinimap}
        onClick={() => setMinimap(!hasMinimap)}
      >
        <MapIcon size={14} aria-hidden />
      </IconButton>
    </div>
  )
}

const Between = () => <ChevronRight size={11} aria-hidden />

/** The only part of the bar that is drawn anew with every letter. */
function Place({ view }: { view: CodeView }) {
  const t = useT()
  // Has to stay the same function while the editor does: useSyncExternalStore subscribes again
  // whenever it is handed another one, which would be at every drawing.
  const subscribe = useCallback(
    (change: () => void) => {
      // All three are needed. Another tab brings another model, typing can change the number of
      // lines, and the cursor also moves without any typing.
      const ears = [
        view.onDidChangeModel(change),
        view.onDidChangeModelContent(change),
        view.onDidChangeCursorPosition(change),
      ]
      // Each listener is ended singly, as the editor itself lives on when the bar goes.
      return () => {
        for (const ear of ears) ear.dispose()
      }
    },
    [view],
  )
  // These three readings return plain numbers or undefined, which compare by value. A snapshot
  // that built an object of line and column would look changed at each reading and draw without
  // end. With no model, one line is shown.
  const lines = useSyncExternalStore(subscribe, () => view.getModel()?.getLineCount() ?? 1)
  const line = useSyncExternalStore(subscribe, () => view.getPosition()?.lineNumber)
  const column = useSyncExternalStore(subscribe, () => view.getPosition()?.column)
  // Lines and columns are counted from 1, so the test drops only a missing position and never a
  // real one.
  const cursor = line && column && t('ln-col', null, { n: line, c: column })
  return (
    <>
      <span>{t('ed.lines', null, { n: lines })}</span>
      {cursor && <span title={cursor}>{cursor}</span>}
    </>
  )
}
