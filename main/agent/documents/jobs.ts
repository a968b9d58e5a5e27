import { TEXT_JOBS } from './data/textJobs.ts'
import type { CellChange } from './notebook/notebook.ts'
import type { DeckInput } from './office/slides.ts'
import type { WordInput } from './office/word.ts'
import type { SheetInput } from './office/workbook.ts'
import type { PackInput } from './pack.ts'
import type { PageSource } from './pdf/page.ts'
import type { PdfPiece } from './pdf/read.ts'

/**
 * What is made and read in a thread of its own: a broken file or a million cells must not stop the window. A job is a
 * pure function of its input, which crosses the border as a copy. Each loads its packages when it is first asked for.
 * A long one may `tell` the pieces that it has, for when its time runs out.
 */
export const JOBS = {
  pack: async (input: PackInput) => (await import('./pack.ts')).pack(input),
  page: async ({ isPrinted, ...source }: PageSource & { isPrinted: boolean }) =>
    (await import('./pdf/page.ts')).pageOf(source, isPrinted),
  pdf: async (source: PageSource & { isSimple: boolean }) =>
    (await import('./pdf/offline.ts')).offlinePdf(source),
  markdown: async ({ html }: { html: string }) =>
    (await import('./markdown/fromHtml.ts')).markdownFromHtml(html),
  textWorkbook: async ({ text }: { text: string }) =>
    (await import('./office/textWorkbook.ts')).textWorkbook(text),
  workbook: async (input: { sheets: SheetInput[] }) => (await import('./office/workbook.ts')).workbook(input),
  slides: async (input: DeckInput) => (await import('./office/slides.ts')).makeDeck(input),
  word: async (input: WordInput) => (await import('./office/word.ts')).makeWord(input),
  readNotebook: async ({ text }: { text: string }) =>
    (await import('./notebook/notebook.ts')).readNotebook(text),
  changeCell: async ({ text, index, change }: { text: string; index: number; change: CellChange }) =>
    (await import('./notebook/notebook.ts')).changeCell(text, index, change),
  readPdf: async (input: { bytes: Uint8Array }, tell: (piece: PdfPiece) => void) =>
    (await import('./pdf/read.ts')).readPdf(input, tell),
  ...TEXT_JOBS,
} satisfies Record<string, (input: never, tell: (piece: unknown) => void) => unknown>

export type Jobs = typeof JOBS
