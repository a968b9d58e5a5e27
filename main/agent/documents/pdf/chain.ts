import { device } from '../../../services/device.ts'
import { runJob } from '../runJob.ts'
import type { PageSource } from './page.ts'

export interface MadePdf {
  bytes: Uint8Array
  renderer: PdfRenderer
  /** What the user should know of the result, as further lines of the answer. */
  note: string
}

export type PdfRenderer = 'print' | 'unicode' | 'latin'

/** The browser prints it where there is a window. Else, and when that fails, it is typeset by ourselves. */
export async function makePdf(
  source: PageSource,
  { signal, isSimple = false }: { signal: AbortSignal; isSimple?: boolean },
): Promise<MadePdf> {
  const printer = device()
  if (printer) {
    const page = await runJob('page', { ...source, isPrinted: true }, { signal })
    const printed = await printer.printToPdf(page)
    signal.throwIfAborted()
    if (printed.ok && printed.data.length > 0) return { bytes: printed.data, renderer: 'print', note: '' }
  }
  const { bytes, writer, missing } = await runJob('pdf', { ...source, isSimple }, { signal })
  const note = missing.length
    ? `\n${missing.length} character(s) such as "${missing[0]}" have no glyph in the built-in font: make this document in the desktop app.`
    : ''
  return { bytes, renderer: writer, note }
}
