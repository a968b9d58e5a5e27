import type { PDFDocumentProxy } from 'pdfjs-dist'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { readingLines } from './lineOrder.ts'
import { mendArabic } from './mendArabic.ts'
import { pdfScanStreams, pdfTextFromContent } from './scan.ts'

/** What reading tells while it goes on, so that a file without an end still gives its first pages. */
export type PdfPiece =
  | { streams: number; skipped: number }
  /** The text is null where the page is broken. */
  | { text: string | null; pages: number }

/** Why the file could not be opened, with the text that was found in it all the same; null when all pages were told. */
export type PdfEnd = { damage: string; found: string } | null

export async function readPdf(
  { bytes }: { bytes: Uint8Array },
  tell: (piece: PdfPiece) => void,
): Promise<PdfEnd> {
  const { contents, streams, skipped } = pdfScanStreams(bytes)
  tell({ streams, skipped })
  let document: PDFDocumentProxy
  try {
    document = await open(bytes)
  } catch (error) {
    return { damage: messageOf(error), found: readable(pdfTextFromContent(contents)) }
  }
  for (let page = 1; page <= document.numPages; page++) {
    const text = await textOf(document, page).catch(() => null)
    tell({ text, pages: document.numPages })
  }
  await document.loadingTask.destroy()
  return null
}

/** Most programs number the glyphs of their fonts. Without the font, such a text is a row of other characters. */
function readable(text: string): string {
  const plain = text.match(/[\p{L}\p{N}\s]/gu)?.length ?? 0
  return /\p{Cc}/u.test(text.replace(/\s/g, '')) || plain < text.length * 0.7 ? '' : text
}

async function open(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  // The package would draw with them, and asks for them when it loads.
  for (const name of ['DOMMatrix', 'Path2D', 'ImageData'])
    if (!(name in globalThis)) Object.assign(globalThis, { [name]: class {} })
  // We are in a thread already: it needs none of its own.
  const pdfjsWorker = await import('pdfjs-dist/legacy/build/pdf.worker.mjs')
  Object.assign(globalThis, { pdfjsWorker })
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  return getDocument({
    data: new Uint8Array(bytes.buffer as ArrayBuffer, bytes.byteOffset, bytes.byteLength),
    verbosity: VerbosityLevel.ERRORS,
    isEvalSupported: false,
    disableFontFace: true,
    useSystemFonts: false,
  }).promise
}

async function textOf(document: PDFDocumentProxy, number: number): Promise<string> {
  const page = await document.getPage(number)
  const { items } = await page.getTextContent()
  page.cleanup()
  return mendArabic(readingLines(items.filter((item) => 'str' in item))).join('\n')
}
