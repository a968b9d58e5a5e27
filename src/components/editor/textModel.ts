import { languageForPath } from './language.ts'
import { editor, type Uri } from './setup.ts'

/** A text with the language of its path. One with an address can be there once. */
export function textModel(text: string, path: string, address?: Uri): editor.ITextModel {
  const model = editor.createModel(text, languageForPath(path), address)
  mutedBrackets(model)
  return model
}

/** One colour a level would say more about the brackets than about the text. */
export const mutedBrackets = (model: editor.ITextModel): void =>
  model.updateOptions({
    bracketColorizationOptions: { enabled: false, independentColorPoolPerBracketType: false },
  })
