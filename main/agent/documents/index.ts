import type { ToolExecutor } from '../toolkit/context.ts'
import { dataTools } from './data/index.ts'
import { makeDocument, pdfMake } from './makeDocument.ts'
import { notebookEditCellTool, notebookReadTool, notebookRunTool } from './notebook/tools.ts'
import { docxMake, pptxMake, xlsxMake } from './office/officeMake.ts'
import { pdfRead } from './pdf/pdfRead.ts'

/** Documents that people send each other, and the texts and figures in them. */
export const documentTools: Record<string, ToolExecutor> = {
  make_document: makeDocument,
  pdf_make: pdfMake,
  docx_make: docxMake,
  pptx_make: pptxMake,
  xlsx_make: xlsxMake,
  notebook_edit_cell: notebookEditCellTool,
  notebook_read: notebookReadTool,
  notebook_run: notebookRunTool,
  pdf_read: pdfRead,
  ...dataTools,
}
