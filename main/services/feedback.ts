/*
 * Stores each piece of feedback as a JSON file of its own in the user data folder, and turns
 * entries into Markdown. What comes in is of unknown shape, so saving checks, trims, shortens and
 * redacts it before anything reaches the disk, then deletes surplus files. Listing and deleting
 * share one order, that of the file names, which therefore must keep beginning with the time.
 * Failures to save or to open the folder come back as replies instead of being thrown.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../shared/base/isRecord.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import { parseRecord } from '../../shared/base/parseRecord.ts'
import type { Reply } from '../../shared/bridge/member.ts'
import type { FeedbackEntry } from '../../shared/bridge/settings.ts'
import { platform } from '../platform/index.ts'
import { writeAtomicSync } from './files/atomicWrite.ts'
import { jsonText } from './files/jsonStore.ts'
import { logLine } from './log/log.ts'
import { redactText, textOf } from './log/redact.ts'

/**
 * Limits both the files kept after a save and the entries listed.
 */
const MAX_STORED = 200

/** What the user says about the program stays on this machine until they send it themselves. */
export const feedbackPath = (): string => join(platform().paths.userData(), 'feedback')

/** Shows that folder in the desktop's file manager. */
export async function openFeedbackFolder(): Promise<Reply<{ path: string }>> {
  const path = feedbackPath()
  try {
    // Before the first entry there is none.
    mkdirSync(path, { recursive: true })
    const opened = await platform().openPath(path)
    return opened.ok ? { ok: true, path } : opened
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Keeps what the page sent, without the secrets in it. The oldest entries make room. */
export function saveFeedback(request: unknown, now = Date.now()): Reply<{ entry: FeedbackEntry }> {
  const { kind, message, contact, diagnostics } = isRecord(request) ? request : {}
  const said = textOf(message).trim()
  // Counted after trimming, so blanks alone never make an entry.
  if (said.length < 3) return { ok: false, error: 'Message is required.' }
  // The cut comes before the redaction, so 8000 limits what is searched, not the exact length of
  // what is stored.
  const text = redactText(said.slice(0, 8000))
  const reach = redactText(textOf(contact).trim().slice(0, 200))
  // The id is also the file name. Its random end tells apart entries of the same millisecond.
  const entry: FeedbackEntry = {
    id: `fb-${now.toString(36)}-${Math.random().toString(36).slice(2, 6)}`,
    at: now,
    kind: isKind(kind) ? kind : 'other',
    message: text.text,
    ...(reach.text && { contact: reach.text }),
    ...(diagnostics ? { diagnostics: diagnosticsOf(diagnostics) } : {}),
    status: 'new',
    redacted: text.hits + reach.hits,
    sanitized: true,
  }
  try {
    // The new file is written first, so that it counts when the surplus is worked out.
    writeAtomicSync(join(feedbackPath(), `${entry.id}.json`), jsonText(entry))
    dropOldest()
    return { ok: true, entry }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** The newest first. Damaged files are passed over. */
export function listFeedback(): FeedbackEntry[] {
  // A null from readEntry turns into an empty list and vanishes. Cutting comes last, so damaged
  // files take no place among the 200.
  return entryFiles()
    .reverse()
    .flatMap((file) => readEntry(file) ?? [])
    .slice(0, MAX_STORED)
}

/** An entry as people send it on. Whatever is missing in it has its usual value. */
export function feedbackToMarkdown(entry: unknown): string {
  const { kind, message, id, at, contact, diagnostics, sanitized, redacted } = isRecord(entry) ? entry : {}
  const known = isRecord(diagnostics) ? diagnosticsOf(diagnostics) : null
  return [
    `# ${KINDS[isKind(kind) ? kind : 'other']}`,
    '',
    textOf(message),
    '',
    `- id: ${textOf(id) || 'unknown'}`,
    `- date: ${dateOf(at)}`,
    ...(contact ? [`- contact: ${textOf(contact)}`] : []),
    ...(known
      ? [
          `- app: Varova ${known.appVersion} (${known.platform}, ${known.language})`,
          `- workspaces opened: ${known.workspacesOpened}`,
          `- sessions: ${known.sessions}`,
        ]
      : []),
    ...(sanitized ? [`- secrets redacted: ${Number(redacted) || 0}`] : []),
  ].join('\n')
}

/**
 * The keys also decide which kinds saveFeedback accepts; a new kind needs only its heading here
 * and its type.
 */
const KINDS: Record<FeedbackEntry['kind'], string> = {
  bug: 'Bug report',
  improvement: 'Improvement',
  feature: 'Feature idea',
  other: 'Other',
}

/**
 * hasOwn keeps out inherited names such as "toString", which `in` would accept.
 */
const isKind = (value: unknown): value is FeedbackEntry['kind'] =>
  typeof value === 'string' && Object.hasOwn(KINDS, value)

/** These five and no others, whatever the page has sent. */
function diagnosticsOf(given: unknown): NonNullable<FeedbackEntry['diagnostics']> {
  const { appVersion, platform, language, workspacesOpened, sessions } = isRecord(given) ? given : {}
  // Number("abc") is NaN, which `||` turns into 0, as it does for an absent count.
  return {
    appVersion: textOf(appVersion).slice(0, 40),
    platform: textOf(platform).slice(0, 60),
    language: textOf(language).slice(0, 8),
    workspacesOpened: Number(workspacesOpened) || 0,
    sessions: Number(sessions) || 0,
  }
}

function dateOf(at: unknown): string {
  // Anything but a number makes an invalid date, on which toISOString would throw. A time of 0 is
  // valid and gives 1970.
  const date = new Date(typeof at === 'number' ? at : Number.NaN)
  return Number.isNaN(date.getTime()) ? 'unknown' : date.toISOString()
}

/** The oldest first: their names begin with their time. */
function entryFiles(): string[] {
  // Sorting as text follows time only while the base 36 times are equally long, which holds from
  // 1972 to 2059. A folder that doesn't exist yet counts as empty.
  try {
    return readdirSync(feedbackPath())
      .filter((name) => name.endsWith('.json'))
      .sort()
      .map((name) => join(feedbackPath(), name))
  } catch {
    return []
  }
}

function readEntry(file: string): FeedbackEntry | null {
  try {
    const entry = parseRecord(readFileSync(file, 'utf8'))
    // Only the message is checked; the other fields are taken as the file has them.
    return typeof entry?.message === 'string' ? (entry as unknown as FeedbackEntry) : null
  } catch {
    return null
  }
}

function dropOldest(): void {
  // With 201 files the slice holds just the first, with 200 or fewer nothing. Each deletion has
  // its own try, so one that fails stops neither the rest nor the save.
  for (const file of entryFiles().slice(0, -MAX_STORED)) {
    try {
      rmSync(file)
    } catch (error) {
      logLine('warn', 'feedback', `an old entry could not be deleted: ${messageOf(error)}`)
    }
  }
}
