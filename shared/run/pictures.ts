import { parseRecord } from '../base/parseRecord.ts'

const PICTURE = '"dataUrl":"data:image/'

/**
 * A tool hands a picture over inside its answer: one line of JSON with `ok` true and the picture as `dataUrl`. The
 * model gets the two apart, since a picture costs it a thousand times more as text. Notes may stand below the line.
 */
export function splitPictures(answer: string): { text: string; images: string[] } {
  const plain = { text: answer, images: [] }
  const at = answer.indexOf(PICTURE)
  if (at < 0) return plain
  const end = answer.indexOf('\n', at)
  const line = end < 0 ? answer : answer.slice(0, end)
  // A saved answer may have been cut in the middle of its picture: what stands before it is still good.
  const record = parseRecord(line) ?? parseRecord(`${line.slice(0, at).replace(/,\s*$/, '')}}`)
  if (record?.ok !== true) return plain
  const { dataUrl, ...rest } = record
  const isWhole = typeof dataUrl === 'string' && dataUrl.startsWith('data:image/')
  return {
    text: JSON.stringify(rest) + answer.slice(line.length),
    images: isWhole ? [dataUrl] : [],
  }
}
