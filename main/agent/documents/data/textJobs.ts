import { base64Of, decodeBase64Text } from './base64.ts'
import { type CsvQuestion, csvReport } from './csv.ts'
import { diffLinesUnified } from './diff.ts'
import { formatJson, type JsonQuestion } from './json/format.ts'
import { outlineOf } from './outline.ts'
import { statsOf } from './stats.ts'

/** A file's text comes as its bytes: reading a long one as letters would already stop the window. */
export type Source = string | Uint8Array

type From<Question extends { text: string }> = Omit<Question, 'text'> & { text: Source }

/** What the text tools do with a text. Short ones are done at once, long ones in the thread. */
export const TEXT_JOBS = {
  base64Of: ({ bytes }: { bytes: Uint8Array }) => base64Of(bytes),
  // A text may be wrapped; a file holds nothing else.
  decodeBase64: ({ text }: { text: Source }) =>
    decodeBase64Text(typeof text === 'string' ? text.replace(/\s+/g, '') : lettersOf(text).trim()),
  csvReport: (question: From<CsvQuestion>) => csvReport({ ...question, text: lettersOf(question.text) }),
  diffLines: ({ a, b, context }: { a: Uint8Array; b: Uint8Array; context: number }) =>
    diffLinesUnified(linesOf(lettersOf(a)), linesOf(lettersOf(b)), context),
  formatJson: (question: From<JsonQuestion>) => formatJson({ ...question, text: lettersOf(question.text) }),
  outlineOf: ({ text, where }: { text: Source; where: string }) =>
    outlineOf({ text: lettersOf(text), where }),
  statsOf: ({ text }: { text: Source }) => statsOf(lettersOf(text)),
}

// A mark at the beginning of a file belongs to its text.
const lettersOf = (text: Source): string =>
  typeof text === 'string' ? text : new TextDecoder('utf-8', { ignoreBOM: true }).decode(text)

/** The last line may end or not. */
function linesOf(text: string): string[] {
  const lines = text.split('\n')
  if (lines.at(-1) === '') lines.pop()
  return lines
}
