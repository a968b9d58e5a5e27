import type { editor } from 'monaco-editor/editor'
import { readField } from '../../../shared/settings/field.ts'
import { fields as f } from '../../../shared/settings/fields.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'

/** Letters smaller than these can't be read for a day. */
export const SMALLEST = 14

/** What the editor is like, whatever the user has chosen. */
export const FIXED_OPTIONS: editor.IStandaloneEditorConstructionOptions = {
  automaticLayout: true,
  lineHeight: 23,
  letterSpacing: 0.2,
  fontFamily: 'var(--mono)',
  fontLigatures: false,
  lineNumbersMinChars: 4,
  renderLineHighlight: 'all',
  renderLineHighlightOnlyWhenFocus: false,
  cursorBlinking: 'phase',
  smoothScrolling: true,
  scrollBeyondLastLine: false,
  padding: { top: 14, bottom: 14 },
  overviewRulerBorder: false,
  // Its menus shall look like those of the window.
  useShadowDOM: false,
  inlineSuggest: { enabled: true },
  // Arabic letters would stand in yellow boxes, because some of them look like others.
  unicodeHighlight: { ambiguousCharacters: false },
  // It would ask with the browser's own question box, over the whole window.
  unusualLineTerminators: 'off',
}

/** What the settings say of it. */
export const chosenOptions = (
  settings: AppSettings,
): editor.IEditorOptions & editor.IGlobalEditorOptions => ({
  fontSize: Math.max(SMALLEST, readField(f.codeSize, settings)),
  tabSize: readField(f.tabSize, settings),
  wordWrap: readField(f.wordWrap, settings) === 'on' ? 'on' : 'off',
  minimap: { enabled: readField(f.minimap, settings) },
  guides: { indentation: readField(f.indentGuides, settings) },
})
