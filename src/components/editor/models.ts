import { useAppStore } from '../../store/appStore.ts'
import type { EditorTab } from '../../store/state.ts'
import { editor, Uri } from './setup.ts'
import { smallestEdit } from './smallestEdit.ts'
import { textModel } from './textModel.ts'

/** What the editor knows of a tab: its text with the way back, and where the user was. It goes with the tab. */
interface OpenText {
  model: editor.ITextModel
  /** What the tab said last. Only a text that differs comes from elsewhere. */
  known: string
  /** Cursor, selection and scroll position while another tab is on show. */
  place: editor.ICodeEditorViewState | null
}

const MARK = '\uFEFF'
const { EndOfLinePreference, EndOfLineSequence } = editor

const texts = new Map<string, OpenText>()

export function openText(path: string): OpenText | undefined {
  const tab = useAppStore.getState().tabs.find((one) => one.path === path)
  const open = texts.get(path) ?? (tab && startText(tab))
  if (open) texts.set(path, open)
  return open
}

/** Takes over what agent, disk and others write into the tabs. Gives back the function that ends it. */
export function followTabs(): () => void {
  follow(useAppStore.getState().tabs)
  return useAppStore.subscribe(({ tabs }, before) => {
    if (tabs !== before.tabs) follow(tabs)
  })
}

function follow(tabs: readonly EditorTab[]): void {
  for (const [path, open] of texts) {
    const tab = tabs.find((one) => one.path === path)
    if (tab) takeOver(open, tab.content)
    else {
      texts.delete(path)
      open.model.dispose()
    }
  }
}

function startText({ path, content }: EditorTab): OpenText {
  const model = textModel(content, path, Uri.file(path))
  const open: OpenText = { model, known: content, place: null }
  model.onDidChangeContent(() => {
    // Someone else's text is in the tab already.
    if (isTakingOver) return
    open.known = model.getValue(EndOfLinePreference.TextDefined, true)
    useAppStore.getState().setTabContent(path, open.known)
  })
  return open
}

let isTakingOver = false

function takeOver(open: OpenText, text: string): void {
  if (text === open.known) return
  const { model, known } = open
  open.known = text
  isTakingOver = true
  try {
    // The editor keeps the byte-order mark out of reach of every edit.
    if (known.startsWith(MARK) !== text.startsWith(MARK)) model.setValue(text)
    else replaceText(model, text.replace(MARK, ''))
  } finally {
    isTakingOver = false
  }
}

/** One step for the user to take back. The cursor stays in the line where it is. */
function replaceText(model: editor.ITextModel, text: string): void {
  model.pushStackElement()
  const hasCr = text.includes('\r\n')
  model.pushEOL(hasCr ? EndOfLineSequence.CRLF : EndOfLineSequence.LF)
  const edit = smallestEdit(model.getValue(), text.replace(/\r\n|\r|\n/g, hasCr ? '\r\n' : '\n'))
  if (edit) {
    const [start, end] = [model.getPositionAt(edit.from), model.getPositionAt(edit.to)]
    const range = {
      startLineNumber: start.lineNumber,
      startColumn: start.column,
      endLineNumber: end.lineNumber,
      endColumn: end.column,
    }
    model.pushEditOperations([], [{ range, text: edit.text }], () => null)
  }
  model.pushStackElement()
}
