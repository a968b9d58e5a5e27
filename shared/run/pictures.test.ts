import { expect, test } from 'vitest'
import { splitPictures } from './pictures.ts'

const url = 'data:image/png;base64,iVBORw0='
const answer = `{"ok":true,"path":"a.png","mime":"image/png","dataUrl":"${url}"}`
const text = '{"ok":true,"path":"a.png","mime":"image/png"}'

test.each([
  ['a picture', answer, text, [url]],
  ['a picture with a note below it', `${answer}\nnote`, `${text}\nnote`, [url]],
  ['a picture that was cut', `${answer.slice(0, -5)}\n…[truncated]`, `${text}\n…[truncated]`, []],
  ['a picture first', `{"dataUrl":"${url}","ok":true}`, '{"ok":true}', [url]],
  ['a search that found one', `a.json: ${answer}`, `a.json: ${answer}`, []],
  ['a failure', `{"ok":false,"dataUrl":"${url}"}`, `{"ok":false,"dataUrl":"${url}"}`, []],
])('%s', (_, given, text, images) => {
  expect(splitPictures(given)).toEqual({ text, images })
})
