/*
 * Lets the page list, open, fork, rename and export conversations, transcribe speech and handle
 * checkpoints. Most handlers only convert their arguments and pass them on. Two do more: opening a
 * conversation also makes its worktree readable, and a finished HTML export is noted in the
 * library.
 */
import type { SESSIONS } from '../../../shared/bridge/sessions.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import type { SessionRecord } from '../../../shared/session.ts'
import { transcribeAudio } from '../../agent/providers/transcription.ts'
import * as checkpoints from '../../services/checkpoints/index.ts'
import { addAllowedRoot } from '../../services/files/roots.ts'
import { findWorktree } from '../../services/git/worktrees/list.ts'
import { noteLibraryItem } from '../../services/library/library.ts'
import { exportSessionHtml, exportSessionMarkdown } from '../../services/sessions/exports.ts'
import { forkSession, list, load, renameSession } from '../../services/sessions/store.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

export const sessions: Forwards<typeof SESSIONS & typeof UNLISTED> = {
  // '20' becomes 20, while 0, a missing limit or a text that is no number becomes undefined.
  listSessions: (limit) => list(Number(limit) || undefined),
  loadSession: (id) => openSession(textOf(id)),
  sessionFork: (id) => forkSession(textOf(id)),
  sessionRename: (id, title) => renameSession(textOf(id), textOf(title)),
  sessionExport: (id) => exportSessionMarkdown(textOf(id)),
  sessionExportHtml: (id) => exportHtml(textOf(id)),
  transcribeAudio: (base64, mimeType) => transcribeAudio(textOf(base64), textOf(mimeType) || 'audio/webm'),
  cpCreate: (root, label) => checkpoints.create(textOf(root), textOf(label)),
  cpList: (root) => checkpoints.list(textOf(root)),
  cpRestore: (root, id) => checkpoints.restore(textOf(root), textOf(id)),
}

async function exportHtml(id: string): ReturnType<typeof exportSessionHtml> {
  const done = await exportSessionHtml(id)
  // Only a successful export has a path to note. The page gets the result unchanged either way.
  if (done.ok) noteLibraryItem({ kind: 'export', path: done.path, origin: 'session_export' })
  return done
}

/** A conversation may work in a worktree, whose files and pictures the page is going to show. */
async function openSession(id: string): Promise<SessionRecord | null> {
  const session = await load(id)
  // A conversation that was not found is null; the empty record lets the next lines run through
  // and null be returned.
  const { workspace, worktree } = session ?? {}
  // Looked up by name among the worktrees of the workspace. The path in the record is not used,
  // since whatever stands there would otherwise become readable.
  const pinned = workspace && worktree && (await findWorktree(workspace, worktree.name))
  // Done before the session is returned, because the page may ask for the files as soon as it has
  // it.
  if (pinned) addAllowedRoot(pinned.path)
  return session
}
