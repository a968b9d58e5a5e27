import type { ServerResponse } from 'node:http'
import { sendText } from './send.ts'

/** What the viewer needs to draw a PDF: two megabytes, read when somebody looks at one. */
const SCRIPTS = new Map([
  ['pdf.mjs', () => import('pdfjs-dist/legacy/build/pdf.min.mjs?raw')],
  ['pdf.worker.mjs', () => import('pdfjs-dist/legacy/build/pdf.worker.min.mjs?raw')],
])

export async function sendLibrary(response: ServerResponse, name: string): Promise<void> {
  const script = await SCRIPTS.get(name)?.()
  if (script) sendText(response, 200, script.default, 'text/javascript; charset=utf-8')
  else sendText(response, 404, 'not found')
}
