/*
 * Ties a playbook to its notes in a workspace folder. Both loaders first ask playbookFolder, which
 * gives a folder only after consent, and fall back to an empty result without one. The store
 * itself does not ask, so its folder should come from there.
 */
import type { PlaybookData, PlaybookRevision } from '../../../../shared/learned/playbook.ts'
import { mayNoteBeUsed } from '../consent.ts'
import { folderStore, readNote, workspaceOf } from '../folderStore.ts'
import { readHistory } from '../history.ts'
import { parsePlaybookMarkdown } from './markdown.ts'
import { emptyPlaybook, playbookIn, revisionIn } from './record.ts'

export const PLAYBOOK_FILE = 'playbook.json'
/** For people. Read only while the other one is missing. */
export const MARKDOWN_FILE = 'PLAYBOOK.md'
export const HISTORY_FILE = 'playbook-history.json'

/**
 * The fallback tries the Markdown note and, if that gives no playbook, starts an empty one. Both
 * readers get the folder from here, not from the note.
 */
export const playbookStore = (folder: string) =>
  folderStore(
    folder,
    PLAYBOOK_FILE,
    (raw) => playbookIn(raw, folder),
    () => parsePlaybookMarkdown(readNote(folder, MARKDOWN_FILE) ?? '', folder) ?? emptyPlaybook(folder),
  )

/** The folder whose playbook may be shown and written; empty when there is none. */
export async function playbookFolder(workspace: unknown): Promise<string> {
  const folder = workspaceOf(workspace)
  // Consent is needed for both notes, because a read may fall back from one to the other.
  const isOurs =
    folder && (await mayNoteBeUsed(folder, PLAYBOOK_FILE)) && (await mayNoteBeUsed(folder, MARKDOWN_FILE))
  return isOurs ? folder : ''
}

export async function loadPlaybook(workspace: string): Promise<PlaybookData> {
  const folder = await playbookFolder(workspace)
  // A refusal looks like a folder that has learned nothing; no error tells them apart.
  return folder ? playbookStore(folder).read() : emptyPlaybook(workspaceOf(workspace))
}

/** Newest first. */
export async function loadPlaybookHistory(workspace: string): Promise<PlaybookRevision[]> {
  const folder = await playbookFolder(workspace)
  // The history is a note of its own, so it needs consent beyond that for the playbook.
  return folder && (await mayNoteBeUsed(folder, HISTORY_FILE))
    ? readHistory(folder, HISTORY_FILE).map(revisionIn)
    : []
}
