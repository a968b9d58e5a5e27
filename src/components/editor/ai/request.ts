import type { editor, IRange } from 'monaco-editor/editor'
import type { Bilingual } from '../../../i18n/dictionary.ts'
import { languageForPath } from '../language.ts'

/** Instructions that stand ready, by the key of their text. */
export const INLINE_EDIT_PRESETS = {
  explain: 'inline-explain',
  fix: 'inline-fix',
  addTests: 'inline-add-tests',
  refactor: 'inline-refactor',
}

export type Preset = keyof typeof INLINE_EDIT_PRESETS

/** Code that shall be written anew. */
export interface InlineEditRequest {
  /** Grows with every request, so that the same one twice is noticed. */
  seq: number
  range: IRange
  selection: string
  path: string
  preset?: Preset | undefined
}

/** What the user means: the selection, else the line of the cursor. */
export function markedCode(view: editor.ICodeEditor): { range: IRange; code: string } | null {
  const model = view.getModel()
  const selection = view.getSelection()
  if (!model || !selection) return null
  const line = selection.positionLineNumber
  const range = selection.isEmpty()
    ? {
        startLineNumber: line,
        startColumn: 1,
        endLineNumber: line,
        endColumn: model.getLineMaxColumn(line),
      }
    : selection
  return { range, code: model.getValueInRange(range) }
}

let lastSeq = 0

export function requestFor(
  view: editor.ICodeEditor,
  path: string,
  preset?: Preset,
): InlineEditRequest | null {
  const marked = markedCode(view)
  if (!marked) return null
  lastSeq += 1
  const { range, code } = marked
  return { seq: lastSeq, range, selection: code, path, preset }
}

/** What a file with credentials answers to all that would send its text away. */
export const IS_SECRET: Bilingual = {
  en: 'This file holds secrets, which no model gets from here.',
  ar: 'في هذا الملف أسرار، ولا يُرسَل شيء منها إلى أي نموذج من هنا.',
}

/** A fence names no language for plain text. */
export const fenceWord = (path: string): string => languageForPath(path).replace('plaintext', '')
