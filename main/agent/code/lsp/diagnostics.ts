/*
 * Gets what a language server finds wrong in one document, and words it for the model. Servers
 * differ in how they tell it, so the way is chosen from the session: waiting for what is
 * published, a request of the server's own kind, or the standard one. An answer that is no array
 * ends as the sentence that nothing is published yet.
 */
import { pathToFileURL } from 'node:url'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { published, tellsByItself } from './documents.ts'
import { formatDiagnostics } from './results.ts'
import type { LspSession } from './sessions.ts'

const PUBLISH_MS = 20_000

/** What is wrong with a document that the server was sent. */
export async function diagnose(session: LspSession, file: string): Promise<string> {
  const found = await diagnosticsOf(session, file)
  return Array.isArray(found)
    ? formatDiagnostics(found)
    : 'No diagnostics published yet (the server may need the whole workspace loaded).'
}

async function diagnosticsOf(session: LspSession, file: string): Promise<unknown> {
  const { client, start } = session
  if (tellsByItself(session)) return published(session, file, PUBLISH_MS)
  if (start.diagnose) return start.diagnose((method, params) => client.request(method, params), file)
  // Only a server with a diagnosticProvider gets here: without one, and without its own way to
  // diagnose, it was waited for above.
  const textDocument = { uri: pathToFileURL(file).href }
  const report = await client.request('textDocument/diagnostic', { textDocument })
  return isRecord(report) ? report.items : null
}
