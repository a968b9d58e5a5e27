/*
 * Names the editor theme for the current setting, and renders again when the setting or the
 * system's preference changes.
 */
import { useSyncExternalStore } from 'react'
import { useAppStore } from '../../store/appStore.ts'
import { type EditorThemeName, editorThemeFor } from './themes.ts'

const QUERY = '(prefers-color-scheme: light)'

/** The editor's theme beside that of the page, which may follow the system. */
export function useEditorTheme(): EditorThemeName {
  const theme = useAppStore((s) => s.settings.theme)
  const isLight = useSyncExternalStore(listen, () => matchMedia(QUERY).matches)
  return editorThemeFor(theme === 'follow' && isLight ? 'light' : theme)
}

/**
 * Stands outside the hook to stay the same function, since useSyncExternalStore subscribes anew
 * whenever it is given another.
 */
function listen(change: () => void): () => void {
  const query = matchMedia(QUERY)
  query.addEventListener('change', change)
  return () => query.removeEventListener('change', change)
}
