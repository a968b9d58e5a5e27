/*
 * Reads a CSV file into a report for the model and writes rows to a new or existing CSV file.
 * Reading checks the file's size and bytes first and leaves the parsing to textWork; writing
 * checks the rows, serialises them and hands the text to saveDocument. Problems come back as
 * failed answers with a reason.
 */
import { isUtf8 } from 'node:buffer'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { asWholeNumber } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import { writeTarget } from '../../../toolkit/paths.ts'
import { findInputFile } from '../../input.ts'
import { saveDocument } from '../../save.ts'
import { countFormulas, csvSerialize } from '../csv.ts'
import { textWork } from './textWork.ts'

const CSV_MAX_BYTES = 8 * 1024 * 1024
const CSV_MAX_ROWS = 20_000

/** Tables from an older Excel come in the code page of its system. Nobody should take the marks for the text. */
const NOT_UTF8 =
  '\nNote: the file is not UTF-8, and letters that could not be read stand as "\uFFFD". Convert it first, such as by: iconv -f WINDOWS-1256 -t UTF-8.'

export const csvRead: ToolExecutor = async (args, ctx) => {
  const found = await findInputFile(args.path, ctx, {
    tool: 'csv_read',
    cap: CSV_MAX_BYTES,
    tooLarge: (size, cap) => `file too large for csv_read (${size}; cap ${cap}).`,
  })
  if (found.refused) return found.refused
  const { path } = found
  let bytes: Buffer
  // The file was found a moment ago but may have vanished or be locked by now, so reading can
  // still fail.
  try {
    bytes = await readFile(path)
  } catch (error) {
    return fail(`read failed: ${messageOf(error)}`)
  }
  // A zero byte is taken as the sign of a binary file. This also refuses UTF-16 tables, whose
  // plain Latin letters contain zero bytes.
  if (bytes.includes(0)) return fail(`Binary file — csv_read needs text CSV: ${path}`)
  // Taken before the call for the same reason as the note below: moved bytes have length 0.
  const size = bytes.length
  // Asked now: the bytes may move to the thread.
  const note = isUtf8(bytes) ? '' : NOT_UTF8
  const question = {
    name: basename(path),
    text: bytes,
    delimiter: args.delimiter,
    hasHeader: args.header === true,
    limit: asWholeNumber(args.limit, 200, 1, 2000),
  }
  return ok((await textWork('csvReport', question, size, ctx.signal)) + note)
}

export const csvWrite: ToolExecutor = async ({ path: wanted, rows, delimiter }, ctx) => {
  const path = await writeTarget(wanted, ctx)
  if (path === '') return fail('Missing required parameter: path')
  if (!Array.isArray(rows) || rows.length === 0)
    return fail('rows must be a non-empty array of arrays (e.g. [["name","value"],["mrr",42]]).')
  const count = rows.length
  // Exactly 20,000 rows still pass.
  if (count > CSV_MAX_ROWS) return fail(`too many rows (${count}; cap ${CSV_MAX_ROWS}) — split into batches.`)

  const text = csvSerialize(rows, delimiter)
  // Bytes, not characters, since letters beyond ASCII take more than one in UTF-8.
  const size = Buffer.byteLength(text)
  // Other programs read the file too, so the cells stay as they are.
  const formulas = countFormulas(rows)
  // Shown twice: in the detail before the file is saved, and in the answer after it.
  const warning =
    formulas > 0 ? `\n${formulas} cell(s) begin like a formula: spreadsheet programs may run them.` : ''
  // A value returned here is the failure to pass on; null or undefined means the file was saved.
  const failure = await saveDocument(
    {
      path,
      bytes: text,
      title: existsSync(path) ? 'Replace CSV file' : 'Create CSV file',
      detail: `${path}\n${count} rows · ${size} bytes${warning}`,
      newText: `[csv, ${count} rows]`,
      unwritable: (reason) =>
        `Write failed: ${reason}\nFix: check the destination parent folder is writable and the path stays inside the workspace (or enable fullAccess), then retry.`,
    },
    ctx,
  )
  return failure ?? ok(`Wrote ${count} rows (${size} bytes) to ${path}${warning}`)
}
