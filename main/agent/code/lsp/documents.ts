import { statSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { withTimeout } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { readFolderFile } from '../../../services/files/folderFile.ts'
import { logLine } from '../../../services/log/log.ts'
import { codeThread } from '../index/client.ts'
import { symbolAtPosition } from '../symbols/position.ts'
import { folderAbove } from './projectRoot.ts'
import { languageIdOf, specForFile } from './servers.ts'
import type { LspSession } from './sessions.ts'
import type { Place } from './tools.ts'

const MAX_DOCUMENT = 8 * 1024 * 1024
const MAX_REFERENCES = 2000
const MAX_USERS = 100
const READ_MS = 5000
const CHANGES_MS = 5000

/** Kinds of changes. A file that is not gone is called new: every server then reads it again, whether it knew it or not. */
const [NEW, GONE] = [1, 3]

/** Tells the server what has changed since it was last asked, and sends the document that it is asked about now. */
export async function openDoc(session: LspSession, file: string): Promise<void> {
  const changes = await changesFor(session)
  if (changes.length > 0) session.client.notify('workspace/didChangeWatchedFiles', { changes })
  for (const other of session.opened.keys()) if (other !== file) sendDocument(session, other)
  // After a change elsewhere the server has to look at it again, though its text is the same.
  sendDocument(session, file, changes.length > 0)
  if (!session.opened.has(file))
    throw new Error(`${file} is no text file of at most ${MAX_DOCUMENT / 1024 / 1024} MB`)
}

/** The files that have changed, as the protocol has them. */
async function changesFor(session: LspSession): Promise<{ uri: string; type: number }[]> {
  const { workspace, startedAt, opened, seen } = session
  const asked = codeThread().ask('changes', { workspace, since: seen })
  if (opened.size === 0) {
    // It has just read the project itself. The index may take longer, and is ready for the next question.
    asked.catch(() => {})
    return []
  }
  try {
    const { update, changes } = await withTimeout(asked, CHANGES_MS, 'LATE')
    session.seen = update
    return changes
      .map(({ path, isGone }) => ({ path: join(workspace, path), type: isGone ? GONE : NEW }))
      .filter(({ path, type }) => seen > 0 || type === GONE || isYounger(path, startedAt))
      .map(({ path, type }) => ({ uri: pathToFileURL(path).href, type }))
  } catch (error) {
    logLine('warn', 'lsp', `the server was not told what has changed: ${messageOf(error)}`)
    return []
  }
}

/** The index knows of no time before its first update. */
function isYounger(path: string, time: number): boolean {
  return (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) >= time
}

/**
 * Opens the other files that hold the name at a place, for a server that knows only what is open: it would answer as if
 * nobody else used it.
 */
export async function openUsers(session: LspSession, { file, line, character }: Place): Promise<void> {
  const { spec, opened, workspace } = session
  if (!spec.knowsOnlyOpen || folderAbove(file, spec.knowsOnlyOpen)) return
  const name = symbolAtPosition(opened.get(file)?.text ?? '', line, character)
  if (!name) return
  const { references } = await codeThread().ask('references', { workspace, name, limit: MAX_REFERENCES })
  const users = [...new Set(references.map(({ path }) => join(workspace, path)))]
    .filter((path) => specForFile(path) === spec && !opened.has(path))
    .slice(0, MAX_USERS)
  for (const user of users) sendDocument(session, user)
  // Some read them later. They have when they say what is wrong there.
  if (tellsByItself(session)) await Promise.all(users.map((user) => published(session, user, READ_MS)))
}

/** It cannot be asked what is wrong with a document, but says so sooner or later. */
export const tellsByItself = ({ start, capabilities }: LspSession): boolean =>
  !start.diagnose && !capabilities.diagnosticProvider

/** What the server says by itself of the text that it was sent last; null when it has not in time. */
export const published = ({ client, opened }: LspSession, file: string, timeoutMs: number) =>
  client.published(file, opened.get(file)?.version ?? 1, timeoutMs)

/** Sends a document as it is on disk, unless the server has it like that. */
function sendDocument(session: LspSession, file: string, again = false): void {
  const { client, opened, spec, workspace } = session
  const uri = pathToFileURL(file).href
  const known = opened.get(file)
  const text = textOf(workspace, file)
  if (text === null) {
    if (known) client.notify('textDocument/didClose', { textDocument: { uri } })
    opened.delete(file)
    return
  }
  if (known?.text === text && !again) return
  const version = (known?.version ?? 0) + 1
  opened.set(file, { version, text })
  client.forget(file)
  if (known) {
    client.notify('textDocument/didChange', { textDocument: { uri, version }, contentChanges: [{ text }] })
  } else {
    const languageId = languageIdOf(spec, file)
    client.notify('textDocument/didOpen', { textDocument: { uri, languageId, version, text } })
  }
}

/** Without the mark that some editors put before the first character. Null when there is no such file any more. */
function textOf(workspace: string, file: string): string | null {
  const found = readFolderFile(workspace, file, MAX_DOCUMENT)
  return found && found.size <= MAX_DOCUMENT ? new TextDecoder().decode(found.bytes) : null
}
