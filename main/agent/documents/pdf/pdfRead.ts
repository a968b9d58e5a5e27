import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { asWholeNumber } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { findInputFile } from '../input.ts'
import { JobStopped, READ_MS, runJob } from '../runJob.ts'
import type { PdfEnd, PdfPiece } from './read.ts'

const PDF_READ_MAX_BYTES = 32 * 1024 * 1024
const PDF_READ_OUTPUT_CAP = 12_000

/** The text of a PDF, in the order of reading. */
export async function pdfRead(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const found = await findInputFile(args.path, ctx, {
    tool: 'pdf_read',
    cap: PDF_READ_MAX_BYTES,
    tooLarge: (size, cap) => `file too large for pdf_read (${size}; cap ${cap}).`,
  })
  if (found.refused) return found.refused
  const { path } = found
  const name = basename(path)
  let bytes: Buffer
  try {
    bytes = await readFile(path)
  } catch (error) {
    return fail(`read failed: ${messageOf(error)}`)
  }
  if (bytes.toString('latin1', 0, 5) !== '%PDF-') return fail(`not a PDF (missing %PDF- header): ${path}`)
  if (isEncrypted(bytes))
    return fail(
      `pdf_read: ${name} is ENCRYPTED — the dependency-free reader cannot decrypt. Tell the user; a password-protected tool (pdftotext/qpdf) would be needed.`,
    )

  const heard: PdfPiece[] = []
  let end: PdfEnd | 'late'
  try {
    const onPiece = (piece: PdfPiece) => heard.push(piece)
    end = await runJob('readPdf', { bytes }, { signal: ctx.signal, timeoutMs: READ_MS, onPiece })
  } catch (error) {
    if (!(error instanceof JobStopped) || ctx.signal.aborted)
      return fail(`pdf_read: ${name} could not be read: ${messageOf(error)}`)
    end = 'late'
  }
  const limit = asWholeNumber(args.max_chars, 8000, 200, PDF_READ_OUTPUT_CAP)
  return answerOf(name, heard, end, limit)
}

/** Whether the name stands anywhere in the file: nothing is decrypted, so nothing of it would be text. */
function isEncrypted(bytes: Buffer): boolean {
  const name = '/Encrypt'
  for (let at = bytes.indexOf(name); at !== -1; at = bytes.indexOf(name, at + 1))
    if (!/^\w/.test(bytes.toString('latin1', at + name.length, at + name.length + 1))) return true
  return false
}

/** What the model reads of the pages that were told, and of how reading ended. */
export function answerOf(
  name: string,
  heard: readonly PdfPiece[],
  end: PdfEnd | 'late',
  limit: number,
): ToolOutcome {
  const counts = heard.find((piece) => 'streams' in piece) ?? { streams: 0, skipped: 0 }
  const pages = heard.filter((piece) => 'text' in piece)
  const isDamaged = end !== null && end !== 'late'
  const text = isDamaged
    ? end.found
    : pages
        .map((page) => page.text)
        .filter(Boolean)
        .join('\n')
  const broken = pages.filter((page) => page.text === null).length
  const notes = [
    isDamaged && `[the file is damaged: ${end.damage} This is what could be found in it.]`,
    end === 'late' &&
      `[stopped after ${READ_MS / 1000} s: ${pages.length} of ${pages[0]?.pages ?? '?'} page(s) were read]`,
    broken > 0 && `[${broken} of ${pages.length} page(s) are damaged and could not be read]`,
    text.length > limit && `[showing first ${limit} of ${text.length} chars — raise max_chars to see more]`,
  ].filter((note) => note !== false)

  const { streams, skipped } = counts
  if (text.trim() !== '')
    return ok(
      [
        `pdf_read: ${name} — ${streams} content stream(s) parsed, ${skipped} skipped, ${text.length} chars extracted`,
        ...notes,
        text.slice(0, limit),
      ].join('\n'),
    )
  if (isDamaged) return fail(`pdf_read: ${name} is damaged: ${end.damage}`)
  if (notes.length > 0) return fail(`pdf_read: no text in ${name}.\n${notes.join('\n')}`)
  if (streams === 0) return fail(`pdf_read: no content streams found in ${name} (corrupt or non-text PDF?).`)
  return fail(
    `pdf_read: no extractable text in ${name} (${streams} stream(s) parsed, ${skipped} skipped). The PDF is likely image-only (scanned) or uses an unsupported text encoding — say so honestly; OCR is not available.`,
  )
}
