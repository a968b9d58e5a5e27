/*
 * Builds the theme data of the editor from colours that the caller looks up by name, and picks the
 * editor theme that goes with a theme of the page. EDITOR_THEMES pairs each editor theme with the
 * page theme whose colours it borrows, and setup.ts walks these pairs to define them. TOKENS
 * stands below the function that reads it, which works because editorTheme is called only once
 * this module has been evaluated.
 */
import type { editor } from 'monaco-editor/editor'

export type EditorThemeName = 'varova-dark' | 'varova-light' | 'varova-midnight'

/** The editor's theme beside a theme of the page. One that follows the system must be resolved before. */
export function editorThemeFor(theme: string): EditorThemeName {
  // "follow" is not resolved here. Under a light system it must come in as "light", or it ends in
  // the dark theme below.
  if (theme === 'light') return 'varova-light'
  // Any name other than "light" and "midnight" gives the dark theme, so an unknown one still gets
  // a theme.
  return theme === 'midnight' ? 'varova-midnight' : 'varova-dark'
}

/** The theme of the page that lends each its colours. */
export const EDITOR_THEMES: readonly [EditorThemeName, string][] = [
  ['varova-dark', 'obsidian'],
  ['varova-light', 'light'],
  ['varova-midnight', 'midnight'],
]

/** A colour of the page's style sheet by its name, as "#rrggbb". */
export type Colours = (name: string) => string

/** The editor reads no style sheet, so each of its themes is written out in plain colours. */
export function editorTheme(name: EditorThemeName, colour: Colours): editor.IStandaloneThemeData {
  // Decides the built-in theme underneath. With inherit set, that one supplies whatever the lists
  // below leave out.
  const isLight = name === 'varova-light'
  const back = colour('bg-editor')
  const raised = colour('bg3')
  const line = colour('line')
  // Several entries put two hex digits behind a colour as its opacity: "#336699" becomes
  // "#33669938" for the selection, and 0x38 is 56 of 255, about 22 percent. This holds only for
  // colours of six digits; "#369" would turn into "#36938", which is no colour.
  const accent = colour('acc')
  const [ink, dim, faint] = [colour('ink'), colour('dim'), colour('faint')]
  // Token rules get their colour without the "#", hence slice(1), while the entries under colors
  // keep it. Spreading false adds nothing, so only comments become italic.
  return {
    base: isLight ? 'vs' : 'vs-dark',
    inherit: true,
    rules: Object.entries(TOKENS).map(([token, from]) => ({
      token,
      foreground: colour(from).slice(1),
      ...(token === 'comment' && { fontStyle: 'italic' }),
    })),
    colors: {
      'editor.background': back,
      'editor.foreground': ink,
      'editorGutter.background': back,
      'editor.lineHighlightBackground': `${ink}0a`,
      'editorLineNumber.foreground': faint,
      'editorLineNumber.activeForeground': accent,
      'editorCursor.foreground': accent,
      'editor.selectionBackground': `${accent}38`,
      'editor.inactiveSelectionBackground': `${accent}1f`,
      'editorIndentGuide.background1': `${line}99`,
      'editorIndentGuide.activeBackground1': faint,
      'editorWhitespace.foreground': `${faint}66`,
      'editorRuler.foreground': line,
      'editor.wordHighlightBackground': `${ink}14`,
      'editor.wordHighlightStrongBackground': `${ink}1f`,
      'editorBracketMatch.background': `${accent}1f`,
      'editorBracketMatch.border': `${accent}80`,
      'editorWidget.background': raised,
      'editorWidget.border': line,
      'editorSuggestWidget.background': raised,
      'editorSuggestWidget.border': line,
      'editorSuggestWidget.selectedBackground': `${accent}2b`,
      'editorHoverWidget.background': raised,
      'editorHoverWidget.border': line,
      'editorError.foreground': colour('bad'),
      'editorWarning.foreground': colour('warn'),
      'editorInfo.foreground': colour('v-read'),
      'scrollbarSlider.background': `${faint}40`,
      'scrollbarSlider.hoverBackground': `${faint}66`,
      'scrollbarSlider.activeBackground': `${faint}8c`,
      'minimap.background': back,
      'diffEditor.insertedTextBackground': `${colour('ok')}38`,
      'diffEditor.insertedLineBackground': `${colour('ok')}17`,
      'diffEditor.removedTextBackground': `${colour('bad')}38`,
      'diffEditor.removedLineBackground': `${colour('bad')}17`,
      'input.background': colour('bg2'),
      'input.border': line,
      'inputValidation.infoBackground': raised,
      'inputValidation.infoBorder': line,
      'inputValidation.infoForeground': ink,
      'dropdown.background': raised,
      'menu.background': colour('bg2'),
      'menu.foreground': dim,
      'menu.selectionBackground': raised,
      'menu.selectionForeground': ink,
      'menu.separatorBackground': line,
      'menu.border': line,
      focusBorder: accent,
      ...(name === 'varova-dark'
        ? { 'editorInlayHint.foreground': dim }
        : { 'editorGutter.foldingControlForeground': dim }),
    },
  }
}

/** What each kind of word takes its colour from. */
const TOKENS = {
  comment: 'faint',
  keyword: 'v-think',
  string: 'ok',
  number: 'amber',
  constant: 'amber',
  regexp: 'clay',
  type: 'v-read',
  function: 'agent',
  variable: 'ink',
  delimiter: 'dim',
  tag: 'clay',
  'attribute.name': 'v-read',
  'attribute.value': 'ok',
}
