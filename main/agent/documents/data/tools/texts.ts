/*
 * Measures, outlines or reformats a text that comes with the call or from a file. One helper
 * settles which of the two it is and applies the file rules, and its refusal is returned
 * unchanged. Otherwise the text goes to textWork, which does the job here or in a thread,
 * depending on the length. That length is in bytes for a file, whose content stays undecoded up to
 * the job, and in characters for a text argument.
 */
import { basename } from 'node:path'
import { asString, asWholeNumber } from '../../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolExecutor } from '../../../toolkit/context.ts'
import { type InputRules, type Refused, readInputFile } from '../../input.ts'
import type { JsonQuestion } from '../json/format.ts'
import type { Source } from '../textJobs.ts'
import { textWork } from './textWork.ts'

const MB = 1024 * 1024

/** The text that a call is about: that of its file, or else the one it has brought along. */
async function givenText(
  args: ToolArgs,
  ctx: ToolContext,
  { needs, missing, ...rules }: InputRules & { needs: string; missing: string },
): Promise<Refused | { refused?: never; text: Source }> {
  // A path wins over a text when both are given; a path of blanks counts as none.
  if (asString(args.path).trim() === '') {
    const text = asString(args.text)
    return text === '' ? { refused: fail(missing) } : { text }
  }
  const file = await readInputFile(args.path, ctx, {
    ...rules,
    binary: (path) => `Binary file — ${rules.tool} needs ${needs}: ${path}`,
  })
  return file.refused ? file : { text: file.bytes }
}

export const textStats: ToolExecutor = async (args, ctx) => {
  const given = await givenText(args, ctx, {
    tool: 'text_stats',
    cap: 8 * MB,
    needs: 'text',
    missing: 'Provide text or path to measure.',
    tooLarge: (size, cap) => `file too large for text_stats (${size}; cap ${cap}).`,
  })
  if (given.refused) return given.refused
  return ok(await textWork('statsOf', given, given.text.length, ctx.signal))
}

export const markdownOutline: ToolExecutor = async (args, ctx) => {
  const given = await givenText(args, ctx, {
    tool: 'markdown_outline',
    cap: 4 * MB,
    tooLarge: (size) => `file too large for markdown_outline (${size}).`,
    needs: 'text',
    missing: 'Provide path or text.',
  })
  if (given.refused) return given.refused
  const path = asString(args.path).trim()
  const where = path === '' ? '' : ` in ${basename(path)}`
  return ok(await textWork('outlineOf', { ...given, where }, given.text.length, ctx.signal))
}

export const jsonFormat: ToolExecutor = async (args, ctx) => {
  // Blanks alone are no text here.
  const text = asString(args.text).trim() && args.text
  // A text of blanks has become an empty string by now, so givenText answers with its missing
  // message unless there is a path.
  const given = await givenText({ ...args, text }, ctx, {
    tool: 'json_format',
    cap: 8 * MB,
    tooLarge: (size) => `file too large for json_format (${size}).`,
    needs: 'JSON text',
    missing: 'Provide text or path.',
  })
  if (given.refused) return given.refused
  const question = {
    ...given,
    action: (asString(args.action) || 'pretty') as JsonQuestion['action'],
    indent: asWholeNumber(args.indent, 2, 1, 8),
    isSorted: args.sort === true,
  }
  // Not wrapped in ok as the others are: this job's result is already the whole outcome.
  return textWork('formatJson', question, given.text.length, ctx.signal)
}
