/*
 * Offers the model's help in a code editor's menu and carries out the two actions that go to the
 * chat. Registration walks one table and binds each entry either to the caller's opener for inline
 * edits or to a function of its own. Those functions take the code from the editor and the rest
 * from the app store, and end by putting text into the composer. Neither does so for a file that
 * looks secret.
 */
import type { editor } from 'monaco-editor/editor'
import { fenced } from '../../../../shared/base/text.ts'
import { looksLikeSecretFile } from '../../../../shared/workspace/secretFiles.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { makeTranslator, pickLang } from '../../../i18n/translator.ts'
import { pathRelativeTo } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { KeyCode, KeyMod } from '../setup.ts'
import { fenceWord, IS_SECRET, markedCode, type Preset } from './request.ts'

/**
 * Registration looks at `run` first: with both set, `edits` would only keep the action out of
 * read-only editors.
 */
interface Action {
  id: string
  /**
   * A plain string is a key for the translator; an object brings its own texts by language.
   */
  label: Text
  keys?: number
  /** Its place in the menu, if not among the others. */
  group?: string
  /** Opens the widget, perhaps with an instruction ... */
  edits?: Preset | 'freely'
  /** ... or does something else. */
  run?: (view: editor.ICodeEditor) => void
}

/** What the editor's menu offers of the model, in its order. */
const ACTIONS: readonly Action[] = [
  {
    id: 'varova.inlineEdit',
    label: 'editor.inlineEdit',
    keys: KeyMod.CtrlCmd | KeyCode.KeyI,
    edits: 'freely',
  },
  { id: 'varova.explainInline', label: 'editor.action.explain', edits: 'explain' },
  { id: 'varova.fix', label: 'editor.action.fix', edits: 'fix' },
  { id: 'varova.addTests', label: 'editor.action.addTests', edits: 'addTests' },
  { id: 'varova.refactor', label: 'editor.action.refactor', edits: 'refactor' },
  { id: 'varova.sendToChat', label: 'editor.action.sendToChat', run: sendSelectionToChat },
  {
    id: 'varova.explain',
    label: { en: 'VAVEDI: Explain selection', ar: 'zurar: اشرح المحدد' },
    keys: KeyMod.CtrlCmd | KeyMod.Shift | KeyCode.KeyE,
    group: 'navigation',
    run: explainInChat,
  },
]

/** Gives back the function that removes them. */
export function registerEditorActions(
  view: editor.IStandaloneCodeEditor,
  language: string,
  openInlineEdit: (preset?: Preset) => void,
): () => void {
  // Labels are settled here, so another language shows only after registering anew.
  const t = makeTranslator(language)
  // The place in the table sets the order: "fix" has index 2 and gets 3. An entry with its own
  // group gets 1 there.
  const added = ACTIONS.map(({ id, label, keys, group, edits, run }, at) =>
    view.addAction({
      id,
      label: typeof label === 'string' ? t(label) : pickLang(language, label),
      ...(keys && { keybindings: [keys], keybindingContext: 'editorTextFocus' }),
      ...(edits && { precondition: '!editorReadonly' }),
      contextMenuGroupId: group ?? 'varova',
      contextMenuOrder: group ? 1 : at + 1,
      run: () => (run ? run(view) : openInlineEdit(edits === 'freely' ? undefined : edits)),
    }),
  )
  return () => {
    for (const action of added) action.dispose()
  }
}

function explainInChat(view: editor.ICodeEditor): void {
  // With nothing selected, this is the line of the cursor.
  const code = markedCode(view)?.code
  if (!code?.trim() || isSecret(view)) return
  const { settings, insertIntoComposer } = useAppStore.getState()
  const question = pickLang(settings.language, {
    en: 'Explain this code:',
    ar: 'اشرح هذا الكود بالعربية ببساطة:',
  })
  insertIntoComposer(`${question}\n\n${code}`)
}

function sendSelectionToChat(view: editor.ICodeEditor): void {
  const { activeTab, workspace, insertIntoComposer } = useAppStore.getState()
  const selection = view.getSelection()
  // `isSecret` comes last because it notifies: a click without a selection stays silent.
  if (!activeTab || !selection || selection.isEmpty() || isSecret(view)) return
  const code = view.getModel()?.getValueInRange(selection) ?? ''
  // The path and colon come last, so that the question can follow them.
  insertIntoComposer(`${fenced(code, fenceWord(activeTab))}\n\n${pathRelativeTo(activeTab, workspace)}:`)
}

/** Says so too: whoever asks for a file with credentials learns why nothing comes. */
function isSecret(view: editor.ICodeEditor): boolean {
  if (!looksLikeSecretFile(view.getModel()?.uri.path ?? '')) return false
  const { settings, notify } = useAppStore.getState()
  notify(pickLang(settings.language, IS_SECRET))
  return true
}
