import { markdownFromHtml } from '../markdown/fromHtml.ts'
import { pdfLinesFromMarkdown, simplePdfLines } from '../markdown/pdfLines.ts'
import { withoutTitle } from '../markdown/title.ts'
import { documentDirection } from '../text.ts'
import { renderMiniPdf } from './latin.ts'
import type { PageSource } from './page.ts'
import { renderUnicodePdf } from './unicode.ts'

export interface OfflinePdf {
  bytes: Uint8Array
  writer: 'latin' | 'unicode'
  /** The characters that no font has. */
  missing: string[]
}

const BEYOND_LATIN = /[^\0-\xFF]/

/** A PDF without a browser. `isSimple` leaves the marks of plain Latin text as they were typed. */
export async function offlinePdf({
  body,
  title,
  isHtml,
  isRtl,
  isSimple,
}: PageSource & { isSimple: boolean }): Promise<OfflinePdf> {
  // A page of markup brings its own heading.
  const heading = isHtml ? '' : title
  const text = isHtml ? markdownFromHtml(body) : withoutTitle(body, title)
  if (!BEYOND_LATIN.test(heading + text)) {
    const lines = isSimple && !isHtml ? simplePdfLines(text) : pdfLinesFromMarkdown(text)
    return { bytes: renderMiniPdf(heading, lines), writer: 'latin', missing: [] }
  }
  const direction = documentDirection(`${heading}\n${text}`, isRtl)
  return {
    ...(await renderUnicodePdf(heading, pdfLinesFromMarkdown(text), direction, title)),
    writer: 'unicode',
  }
}
