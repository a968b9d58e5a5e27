/*
 * Turns unchecked JSON into playbooks and revisions, and merges into a playbook what a run has
 * taught. Nothing here touches the disk: the readers take parsed values, and withUpdate returns
 * new data with a draft of its revision, which still lacks the snapshot. Each section is merged by
 * the beginning of its texts, so a lesson told again raises a count instead of adding an entry.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type {
  PlaybookData,
  PlaybookItem,
  PlaybookRevision,
  PlaybookSection,
} from '../../../../shared/learned/playbook.ts'
import { retireMostReinforced, sameText } from '../facts.ts'
import { listIn, textIn, timeIn, wholeIn } from '../fields.ts'
import { learnable } from '../learnable.ts'

/**
 * Updates are merged in this order, so it also decides which changes come first when a revision is
 * cut to 20.
 */
export const PLAYBOOK_SECTIONS = ['worked', 'failed', 'preferences', 'recipes'] as const
/**
 * For each section, both when a file is read and after a merge.
 */
export const MAX_ITEMS = 24
const TEXT_CAP = 220
const LEARNED_CAP = 240
/** Two lessons that begin alike are one. */
const SAME_CHARS = 56

export const emptyPlaybook = (workspace: string): PlaybookData => ({
  version: 0,
  workspace,
  updatedAt: 0,
  worked: [],
  failed: [],
  preferences: [],
  recipes: [],
  lastLearned: '',
  sessionsObserved: 0,
})

/** What a file holds of a playbook. Its folder is the one it lies in, whatever it says. */
export function playbookIn(raw: unknown, workspace: string): PlaybookData | null {
  // Only a value that is no record gives null; inside a record each field is checked by itself.
  if (!isRecord(raw)) return null
  // Unusable entries go first, then the first 24 in file order stay. A merge chooses differently,
  // through retireMostReinforced.
  const items = (key: PlaybookSection) => listIn(raw[key]).flatMap(itemIn).slice(0, MAX_ITEMS)
  return {
    version: wholeIn(raw.version, 0),
    workspace,
    updatedAt: timeIn(raw.updatedAt, 0),
    worked: items('worked'),
    failed: items('failed'),
    preferences: items('preferences'),
    recipes: items('recipes'),
    lastLearned: textIn(raw.lastLearned, LEARNED_CAP),
    sessionsObserved: wholeIn(raw.sessionsObserved, 0),
  }
}

/**
 * A list of one or none, so that flatMap drops what is unusable.
 */
function itemIn(raw: unknown): PlaybookItem[] {
  if (!isRecord(raw)) return []
  const text = textIn(raw.text, TEXT_CAP)
  const source = textIn(raw.source, 80)
  const now = Date.now()
  // An entry without a usable id gets a random one, so it has another id at each read until it is
  // saved.
  const item = {
    id: (typeof raw.id === 'string' && raw.id.slice(0, 64)) || randomUUID(),
    text,
    count: wholeIn(raw.count, 1, 10_000),
    firstSeen: timeIn(raw.firstSeen, now),
    lastSeen: timeIn(raw.lastSeen, now),
    ...(source && { source }),
  }
  // Measured after textIn, so it is the cleaned text that needs three characters.
  return text.length >= 3 ? [item] : []
}

/** A revision in whatever the history holds. */
export const revisionIn = (raw: Record<string, unknown>): PlaybookRevision => ({
  version: wholeIn(raw.version, 0),
  ts: timeIn(raw.ts, Date.now()),
  ...sessionOf(raw.sessionId),
  summary: textIn(raw.summary, LEARNED_CAP),
  changes: listIn(raw.changes)
    .filter(isRecord)
    .map(({ section, action, text }) => ({
      section: PLAYBOOK_SECTIONS.find((key) => key === section) ?? 'worked',
      action: action === 'reinforced' || action === 'removed' ? action : 'added',
      text: textIn(text, TEXT_CAP),
    })),
  snapshot: typeof raw.snapshot === 'string' ? raw.snapshot : '',
})

/**
 * Made to be spread: without an id the key is absent, not present with an empty value.
 */
const sessionOf = (value: unknown): { sessionId?: string } => {
  const sessionId = textIn(value, 80)
  return sessionId ? { sessionId } : {}
}

/** What a run has taught. */
export interface PlaybookUpdate extends Partial<Record<PlaybookSection, readonly string[]>> {
  /** The most useful of it, in one sentence. */
  learned?: string
  /**
   * The revision keeps up to 80 characters of it, the source of a new lesson only 40 after "run:".
   */
  sessionId?: string
}

/** The playbook with an update in it, and what that has changed: null when it has taught nothing. */
export function withUpdate(
  before: PlaybookData,
  raw: unknown,
  now = Date.now(),
): { data: PlaybookData; revision: Omit<PlaybookRevision, 'snapshot'> | null } {
  // Anything but a record counts as an empty update: the session is still observed, but nothing is
  // learned.
  const update = isRecord(raw) ? raw : {}
  const session = sessionOf(update.sessionId)
  const source = session.sessionId ? `run:${session.sessionId.slice(0, 40)}` : ''
  // A shallow copy is enough, because the lists are replaced below and never changed in place: the
  // caller's playbook stays as it was.
  const data = { ...before, sessionsObserved: before.sessionsObserved + 1, updatedAt: now }
  const changes: Changes = []
  for (const section of PLAYBOOK_SECTIONS) {
    const merged = mergeSection(data[section], listIn(update[section]), { source, now })
    data[section] = merged.items
    changes.push(...merged.changes.map((change) => ({ section, ...change })))
  }
  const learned = mayLearn(update.learned, LEARNED_CAP)
  // A run without a usable sentence leaves the earlier one standing.
  data.lastLearned = learned || before.lastLearned
  // The version rises only together with a revision, so no number is left without one. The data
  // still has to be saved for its session count and time. A mere reinforcement is a change too.
  if (changes.length === 0 && !learned) return { data, revision: null }
  data.version += 1
  // The summary counts all changes, even when the revision lists only the first 20.
  const summary = (learned || summarizeChanges(changes)).slice(0, LEARNED_CAP)
  return {
    data,
    revision: { version: data.version, ts: now, ...session, summary, changes: changes.slice(0, 20) },
  }
}

type Changes = PlaybookRevision['changes']

function mergeSection(
  existing: readonly PlaybookItem[],
  additions: readonly unknown[],
  { source, now }: { source: string; now: number },
): { items: PlaybookItem[]; changes: Omit<Changes[number], 'section'>[] } {
  // A Map keeps the place of a known key, so a reinforced lesson stays where it was. Stored
  // lessons with the same key fall together here, and the last of them wins.
  const items = new Map(existing.map((item) => [keyOf(item.text), item]))
  const changes: Omit<Changes[number], 'section'>[] = []
  for (const addition of additions) {
    const text = mayLearn(addition, TEXT_CAP)
    // Covers refused values too, since mayLearn gives an empty text for them.
    if (text.length < 4) continue
    // Looks among this update's own additions as well: the same new text twice is first added,
    // then reinforced, and ends with a count of 2.
    const known = items.get(keyOf(text))
    const first = {
      id: randomUUID(),
      text,
      count: 1,
      firstSeen: now,
      lastSeen: now,
      ...(source && { source }),
    }
    // A known lesson keeps its id, wording, first time and source. Of two texts that differ only
    // after the 56th character, the earlier wording stays.
    items.set(keyOf(text), known ? { ...known, count: known.count + 1, lastSeen: now } : first)
    changes.push(known ? { action: 'reinforced', text: known.text } : { action: 'added', text })
  }
  // The changes tell what came in; what is retired to keep the cap is not among them.
  return { items: retireMostReinforced([...items.values()], MAX_ITEMS).kept, changes }
}

/**
 * The 56 characters are counted on what sameText returns, not on the text as it was told.
 */
const keyOf = (text: string): string => sameText(text).slice(0, SAME_CHARS)

/**
 * The filter judges the whole text and the limit comes after; the other way round it would judge
 * only a piece.
 */
const mayLearn = (value: unknown, limit: number): string =>
  typeof value === 'string' ? textIn(learnable(value), limit) : ''

/**
 * Two added and one reinforced give "2 new lessons + 1 reinforced — " and up to 90 characters of
 * an example.
 */
function summarizeChanges(changes: Changes): string {
  const added = changes.filter(({ action }) => action === 'added')
  const reinforced = changes.length - added.length
  const parts = [
    added.length > 0 && `${added.length} new ${added.length === 1 ? 'lesson' : 'lessons'}`,
    reinforced > 0 && `${reinforced} reinforced`,
  ]
  // A new lesson is the better example; a reinforced one serves only when nothing was added.
  const [example] = added.length > 0 ? added : changes
  return `${parts.filter(Boolean).join(' + ')} — ${example?.text.slice(0, 90) ?? ''}`
}
