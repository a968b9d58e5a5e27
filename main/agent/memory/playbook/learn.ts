/*
 * Merges what a run has taught into the playbook of a folder, and takes lessons out again. An
 * update changes the store first, then the Markdown, then the history, and last it is announced;
 * the snapshot is built after that, from the finished playbook. Clearing and forgetting go through
 * the same places, because a lesson is also copied into the Markdown and into earlier revisions.
 */
import { setImmediate as breath } from 'node:timers/promises'
import { PUSHES } from '../../../../shared/bridge/index.ts'
import type { PlaybookData, PlaybookRevision } from '../../../../shared/learned/playbook.ts'
import { platform } from '../../../platform/index.ts'
import { logLine } from '../../../services/log/log.ts'
import { sameText } from '../facts.ts'
import { removeNote, workspaceOf, writeNote } from '../folderStore.ts'
import { changeHistory, keepRevision } from '../history.ts'
import { memorySnapshot } from '../snapshot/build.ts'
import { formsOfLesson } from '../snapshot/sources.ts'
import { forgetInSnapshot } from '../snapshot/store.ts'
import { tell } from '../told.ts'
import { renderPlaybookMarkdown } from './markdown.ts'
import { emptyPlaybook, PLAYBOOK_SECTIONS, type PlaybookUpdate, revisionIn, withUpdate } from './record.ts'
import {
  HISTORY_FILE,
  loadPlaybook,
  MARKDOWN_FILE,
  PLAYBOOK_FILE,
  playbookFolder,
  playbookStore,
} from './store.ts'

export interface PlaybookLearning {
  data: PlaybookData
  revision: PlaybookRevision
  changed: boolean
}

/** What a run has taught, taken into the playbook and from there into the snapshot of the folder. */
export async function learnPlaybook(workspace: string, update: PlaybookUpdate): Promise<PlaybookLearning> {
  const learned = await applyPlaybookUpdate(workspace, update)
  const { sessionId } = update
  // Both write to the disk at once, and the window wants to move between them.
  await breath()
  await memorySnapshot({ workspace, sessionId, reason: 'post-run-playbook' })
  return learned
}

/** Never fails: what can't be written is lost, and a run goes on. */
export async function applyPlaybookUpdate(workspace: string, update: unknown): Promise<PlaybookLearning> {
  const folder = await playbookFolder(workspace)
  if (!folder) return unchanged(emptyPlaybook(workspaceOf(workspace)))
  // Stands in for the result if the store fails before its step has run. Once the step runs,
  // `Object.assign` puts the real merge over it, and the store gets the `data` of that.
  const learned = withUpdate(emptyPlaybook(folder), update)
  try {
    playbookStore(folder).change((before) => Object.assign(learned, withUpdate(before, update)).data)
    if (learned.revision) writeNote(folder, MARKDOWN_FILE, renderPlaybookMarkdown(learned.data))
  } catch (error) {
    logLine('warn', 'memory', `The playbook of ${folder} could not be written: ${error}`)
  }
  const { data, revision } = learned
  if (!revision) return unchanged(data)
  // The revision carries the whole playbook as it reads after this learning, so an earlier state
  // can be shown without replaying changes.
  const full = { ...revision, snapshot: renderPlaybookMarkdown(data) }
  await keepRevision(folder, HISTORY_FILE, full)
  const { version, summary, changes } = full
  emitPlaybookEvent('learned', { version, summary, changes: changes.length })
  return { data, revision: full, changed: true }
}

/**
 * Fills the shape of a result without being kept in the history: the version stays as it was and
 * there are no changes.
 */
const unchanged = (data: PlaybookData): PlaybookLearning => ({
  data,
  revision: { version: data.version, ts: Date.now(), summary: '', changes: [], snapshot: '' },
  changed: false,
})

/** Takes the playbook away, and what the snapshot has of it. */
export async function clearPlaybook(workspace: string): Promise<{ cleared: boolean }> {
  const folder = workspaceOf(workspace)
  if (!folder) return { cleared: false }
  tell()
  // Has to come before the removals: the texts of the lessons tell which entries of the snapshot
  // repeat them under another source.
  const data = await loadPlaybook(folder)
  const lessons = new Set(itemsOf(data).flatMap(({ text }) => formsOfLesson(text).map(sameText)))
  // The removals sit in async functions so that a throw from `removeNote` becomes a rejected step.
  // Thrown directly, it would end the function before the other steps were started and their
  // failures logged. An empty history makes `changeHistory` delete that file.
  const steps = await Promise.allSettled([
    forgetInSnapshot(folder, (text, source) => source === 'playbook' || lessons.has(sameText(text))),
    ...[PLAYBOOK_FILE, MARKDOWN_FILE].map(async (name) => removeNote(folder, name)),
    changeHistory(folder, HISTORY_FILE, () => []),
  ])
  const failed = steps.filter((step) => step.status === 'rejected')
  for (const { reason } of failed) logLine('warn', 'memory', `Of the playbook something stayed: ${reason}`)
  emitPlaybookEvent('cleared', {})
  return { cleared: failed.length === 0 }
}

/** Takes out all that holds this text, and tells how many lessons that were. Fails when a file can't be changed. */
export async function forgetInPlaybook(workspace: string, text: string): Promise<number> {
  const folder = await playbookFolder(workspace)
  const needle = sameText(text)
  // An empty needle is contained in every text and would take out all lessons.
  if (!folder || !needle) return 0
  const speaksOfIt = (said: string) => sameText(said).includes(needle)
  const before = playbookStore(folder).read()
  // A shallow copy whose sections are replaced, not edited, so `before` keeps its full lists for
  // the count below.
  const data = { ...before, lastLearned: speaksOfIt(before.lastLearned) ? '' : before.lastLearned }
  for (const section of PLAYBOOK_SECTIONS)
    data[section] = data[section].filter((item) => !speaksOfIt(item.text))
  // The latest learning isn't counted. With "Run pnpm test", "Run the linter" and the latest
  // learning "pnpm it is", forgetting "PNPM" gives 2 - 1 = 1, though two texts go.
  const removed = itemsOf(before).length - itemsOf(data).length
  if (removed > 0 || data.lastLearned !== before.lastLearned) {
    // The step ignores the record it is handed. That holds as long as nothing is awaited since the
    // read above; otherwise a lesson learned in between would be overwritten.
    playbookStore(folder).change(() => data)
    writeNote(folder, MARKDOWN_FILE, renderPlaybookMarkdown(data))
  }
  // Done even when the playbook itself had no match, since older revisions can still name a lesson
  // that has left it. Their snapshots lose single lines, and the revisions themselves stay.
  await changeHistory(folder, HISTORY_FILE, (revisions) =>
    revisions.map(revisionIn).map(({ summary, changes, snapshot, ...revision }) => ({
      ...revision,
      summary: speaksOfIt(summary) ? '' : summary,
      changes: changes.filter((change) => !speaksOfIt(change.text)),
      snapshot: snapshot
        .split('\n')
        .filter((line) => !speaksOfIt(line))
        .join('\n'),
    })),
  )
  return removed
}

const itemsOf = (data: PlaybookData) => PLAYBOOK_SECTIONS.flatMap((section) => data[section])

function emitPlaybookEvent(type: 'learned' | 'cleared', payload: Record<string, unknown>): void {
  platform().send(PUSHES.onPlaybookEvent, { type, payload })
}
