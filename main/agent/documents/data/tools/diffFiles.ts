/*
 * Compares two text files line by line and answers with a unified diff. Both files pass the checks
 * for size, zero bytes and line count before textWork does the comparison, whose cost grows with
 * the product of the line counts. The result is capped before it is returned.
 */
import { readFile } from 'node:fs/promises'
import { formatBytes } from '../../../../../shared/base/formatBytes.ts'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { asString, asWholeNumber } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import { findInputFile } from '../../input.ts'
import { textWork } from './textWork.ts'

const DIFF_MAX_BYTES = 8 * 1024 * 1024
const DIFF_MAX_LINES = 4000
const DIFF_OUTPUT_CAP = 16_000
const NOTHING = Buffer.alloc(0)

const tooLong = (limit: string) =>
  `diff_files: file over ${limit} exceeds the in-process diff budget — use run_command "git diff --no-index" or diff_stat instead.`

export const diffFiles: ToolExecutor = async (args, ctx) => {
  if ([args.a, args.b].some((path) => asString(path).trim() === ''))
    return fail('Missing required parameters: a, b')
  const paths: string[] = []
  // One after the other, so when both files are unusable the answer names a.
  for (const name of ['a', 'b']) {
    const found = await findInputFile(args[name], ctx, {
      tool: 'diff_files',
      cap: DIFF_MAX_BYTES,
      tooLarge: () => tooLong(formatBytes(DIFF_MAX_BYTES)),
      notFound: (path) => `diff_files: "${name}" not found or not a file: ${path}`,
    })
    if (found.refused) return found.refused
    paths.push(found.path)
  }
  let files: Buffer[]
  try {
    files = await Promise.all(paths.map((path) => readFile(path)))
  } catch (error) {
    return fail(`read failed: ${messageOf(error)}`)
  }
  if (files.some((bytes) => bytes.includes(0)))
    return fail('diff_files: binary file — refusing to line-diff.')
  const [a = NOTHING, b = NOTHING] = files
  // Counted on the raw bytes, which spares decoding a file that is refused anyway.
  const [linesOfA, linesOfB] = [countLines(a), countLines(b)]
  if (Math.max(linesOfA, linesOfB) > DIFF_MAX_LINES) return fail(tooLong(`${DIFF_MAX_LINES} lines`))

  const context = asWholeNumber(args.context, 3, 0, 10)
  // Each line of one file is compared with each of the other, which takes less than reading a letter.
  const size = Math.max(a.length + b.length, (linesOfA * linesOfB) / 8)
  const lines = await textWork('diffLines', { a, b, context }, size, ctx.signal)
  // The line limit alone does not rule this out: the table holds 8,000,000 cells, enough for two
  // files of 2827 lines but not of 2828.
  if (!lines)
    return fail('diff_files: files too large for the DP diff budget — use run_command "git diff --no-index".')
  // Hunks begin with "@@"; anything else is the message that the files are identical.
  if (!lines[0]?.startsWith('@@')) return ok(`diff_files: ${paths.join(' vs ')}\n${lines.join('\n')}`)
  const text = [`diff_files: ${paths.join(' → ')}`, ...lines].join('\n')
  if (text.length <= DIFF_OUTPUT_CAP) return ok(text)
  return ok(`${text.slice(0, DIFF_OUTPUT_CAP)}\n… [diff capped at ${DIFF_OUTPUT_CAP} chars]`)
}

/** Up to one more than a file may have. */
function countLines(bytes: Buffer): number {
  let lines = 0
  // The rest after the last break counts as a line unless it is empty: "a\nb" and "a\nb\n" both
  // give 2, an empty file 0. Counting stops at 4001, which is enough to refuse the file.
  for (let at = 0; at < bytes.length && lines <= DIFF_MAX_LINES; lines++) {
    const end = bytes.indexOf('\n', at)
    at = end === -1 ? bytes.length : end + 1
  }
  return lines
}
