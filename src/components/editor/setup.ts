import 'monaco-editor/features/register.all'
import 'monaco-editor/languages/definitions/register.all'
import 'monaco-editor/languages/features/register.all'
import { editor, KeyCode, KeyMod, languages, Uri } from 'monaco-editor/editor'
import { freeWindowKeys } from './keys.ts'
import { setUpLanguages } from './languageServices.ts'
import { type Colours, EDITOR_THEMES, editorTheme } from './themes.ts'
import { startWorker } from './workers.ts'

// The editor is large. Import this module lazily, and the editor through it alone: it must be ready before its first use.
self.MonacoEnvironment = { getWorker: (_id, label) => startWorker(label) }
for (const [name, theme] of EDITOR_THEMES)
  withColoursOf(theme, (colour) => editor.defineTheme(name, editorTheme(name, colour)))
setUpLanguages()
freeWindowKeys()
// A font that comes late has other widths than the one that was measured, and the cursor would stand beside its letter.
document.fonts.addEventListener('loadingdone', () => editor.remeasureFonts())

export { editor, KeyCode, KeyMod, languages, Uri }

/** Lends the colours of a theme of the page, whichever is on show. */
function withColoursOf(theme: string, use: (colour: Colours) => void): void {
  const probe = document.createElement('i')
  probe.dataset.theme = theme
  document.body.append(probe)
  const style = getComputedStyle(probe)
  use((name) => style.getPropertyValue(`--${name}`).trim())
  probe.remove()
}
