/*
 * Answers small requests from their arguments alone, without a file, a thread or an approval. Bad
 * input becomes a failed outcome that says what was expected.
 */
import { randomUUID } from 'node:crypto'
import { asString, asWholeNumber } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import { errLine } from '../../../toolkit/failures.ts'
import { colorReport, parseColorInput } from '../color.ts'

/* What a model would else work out in its head, and get wrong. */

export const uuidGen: ToolExecutor = async ({ count, uppercase }) => {
  const ids = Array.from({ length: asWholeNumber(count, 5, 1, 100) }, () => randomUUID()).join('\n')
  // Only a real true counts; the string "true" leaves the letters small.
  return ok(uppercase === true ? ids.toUpperCase() : ids)
}

export const urlEncode: ToolExecutor = async (args) => {
  const text = asString(args.text)
  if (text === '') return fail('Missing required parameter: text')
  // The uri mode keeps the marks that divide an address: "a/b c" becomes "a/b%20c", but
  // "a%2Fb%20c" without it.
  return ok(args.mode === 'uri' ? encodeURI(text) : encodeURIComponent(text))
}

export const urlDecode: ToolExecutor = async (args) => {
  const text = asString(args.text)
  if (text === '') return fail('Missing required parameter: text')
  try {
    // The mode has to be the one used for encoding: decodeURI leaves "%2F" as it is. A lone "%"
    // throws in both.
    return ok(args.mode === 'uri' ? decodeURI(text) : decodeURIComponent(text))
  } catch (error) {
    return fail(`url_decode failed: ${errLine(error)} — malformed percent-encoding?`)
  }
}

export const colorConvert: ToolExecutor = async (args) => {
  const text = asString(args.color)
  const color = parseColorInput(text)
  if (color) return ok(colorReport(color))
  return fail(
    `color_convert: "${text}" is no colour — use #rrggbb, #rgb, rgb(r, g, b), rgba(…) or hsl(h, s%, l%).`,
  )
}
