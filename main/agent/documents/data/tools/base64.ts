/*
 * Two tools that turn a text or a file into base64 and back. Both take their input from the
 * arguments or a file, leave the conversion to textWork, and then either save the result at dest
 * or answer with it directly. A failure while reading, decoding or saving is returned as the
 * tool's answer.
 */
import { basename } from 'node:path'
import { formatBytes } from '../../../../../shared/base/formatBytes.ts'
import { asString } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import { writeTarget } from '../../../toolkit/paths.ts'
import { type InputRules, readInputFile } from '../../input.ts'
import { saveDocument } from '../../save.ts'
import { BASE64_OUTPUT_CAP } from '../base64.ts'
import { textWork } from './textWork.ts'

const PREVIEW = 400

const rulesFor = (tool: string, verb: string): InputRules => ({
  tool,
  cap: 16 * 1024 * 1024,
  tooLarge: (size, cap) => `file too large to ${verb} (${size}; cap ${cap}).`,
})

export const encodeBase64: ToolExecutor = async (args, ctx) => {
  const text = asString(args.text)
  const path = asString(args.path).trim()
  if (path === '' && text === '') return fail('Provide text or path to encode.')
  // A path wins over a text when both are given.
  const file = path === '' ? null : await readInputFile(path, ctx, rulesFor('encode_base64', 'encode'))
  if (file?.refused) return file.refused
  // A text is encoded from its UTF-8 bytes, so "é" goes in as two bytes although the label counts
  // one character.
  const bytes = file?.bytes ?? Buffer.from(text)
  // Built before the bytes are handed to textWork, because bytes moved to another thread would
  // read as length 0 afterwards.
  const label = file
    ? `${basename(file.path)} (${formatBytes(bytes.length)})`
    : `${text.length} chars of text`
  const encoded = await textWork('base64Of', { bytes }, bytes.length, ctx.signal)
  const { length } = encoded

  const dest = await writeTarget(asString(args.dest).trim(), ctx)
  if (dest) {
    // The card gets a short placeholder instead of the content, which may be millions of letters
    // long.
    const card = {
      title: 'Save base64 output',
      detail: `${dest} (${length} chars)`,
      newText: `[base64, ${length} chars]`,
    }
    const failure = await saveDocument({ path: dest, bytes: encoded, ...card }, ctx)
    return failure ?? ok(`Encoded ${label} → ${length} base64 chars saved to ${dest}`)
  }
  // The encoded text arrives as bytes, one for each letter, so cutting at a byte cuts at a letter.
  // Just the part to be shown becomes a string.
  const letters = (end: number) => new TextDecoder().decode(encoded.subarray(0, end))
  if (length <= BASE64_OUTPUT_CAP) return ok(letters(length))
  return ok(
    `Encoded ${label} → ${length} base64 chars (over the ${BASE64_OUTPUT_CAP}-char inline cap). Re-run with dest:"<file>.b64" to save the full text. First ${PREVIEW} chars: ${letters(PREVIEW)}`,
  )
}

export const decodeBase64: ToolExecutor = async (args, ctx) => {
  const text = asString(args.text).trim()
  const path = asString(args.path).trim()
  if (path === '' && text === '') return fail('Provide text or path to decode.')
  const file = path === '' ? null : await readInputFile(path, ctx, rulesFor('decode_base64', 'decode'))
  if (file?.refused) return file.refused
  const source = file?.bytes ?? text
  const decoded = await textWork('decodeBase64', { text: source }, source.length, ctx.signal)
  // A refused input comes back as an object with `error`, not as an exception. This check must
  // precede the use of `shown` and `bytes`.
  if ('error' in decoded) return fail(decoded.error)

  const dest = await writeTarget(asString(args.dest).trim(), ctx)
  // Without a destination the answer is the prepared `shown` form, not the raw bytes.
  if (!dest) return ok(decoded.shown)
  const { bytes } = decoded
  const { length } = bytes
  const card = {
    title: 'Save decoded bytes',
    detail: `${dest} (${length} bytes)`,
    newText: `[decoded, ${length} bytes]`,
  }
  return (
    (await saveDocument({ path: dest, bytes, ...card }, ctx)) ??
    ok(`Decoded → ${length} bytes saved to ${dest}`)
  )
}
