/*
 * Keeps the user's saved prompts in one JSON file and picks those that a message asks for by name.
 * Saving, deleting and listing all go through one store, whose reader drops unusable entries.
 * Names identify a prompt when saving, regardless of case, while ids identify it when deleting and
 * replacing. The limits on length and number hold both for what is saved and for what is read
 * back.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isRecord } from '../../shared/base/isRecord.ts'
import { textIn, trimmedText } from '../../shared/base/text.ts'
import type { Reply } from '../../shared/bridge/member.ts'
import type { PromptSaved, SavedPrompt } from '../../shared/learned/prompts.ts'
import { platform } from '../platform/index.ts'
import { jsonStore } from './files/jsonStore.ts'
import { steadyStore } from './files/steadyStore.ts'

const MAX_NAME = 80
const MAX_TEXT = 20_000
const MAX_PROMPTS = 200

/**
 * Null from the reader marks a content that can't be used, while the last function supplies the
 * empty library.
 */
const store = steadyStore(
  jsonStore<{ prompts: SavedPrompt[] }>(
    () => join(platform().paths.userData(), 'prompts.json'),
    (raw) => (isRecord(raw) && Array.isArray(raw.prompts) ? { prompts: readPrompts(raw.prompts) } : null),
    () => ({ prompts: [] }),
  ),
)

/** The last saved first. */
export const listPrompts = (): SavedPrompt[] =>
  store.read().prompts.toSorted((a, b) => b.updatedAt - a.updatedAt)

/** Saves a prompt. One of the same name gets the new text and stays the same prompt. */
export function savePrompt(name: unknown, text: unknown, now = Date.now()): PromptSaved {
  if (typeof name !== 'string' || !name.trim()) return { ok: false, error: 'name_required' }
  if (typeof text !== 'string' || !text.trim()) return { ok: false, error: 'text_required' }
  // The cut can leave a space at the end of the name, hence the second trim. The text keeps its
  // outer blanks.
  const wanted = { name: name.trim().slice(0, MAX_NAME).trim(), text: text.slice(0, MAX_TEXT) }
  // Text that begins with 20,000 blanks passes the check above, but nothing of it is left after
  // the cut.
  if (!wanted.text.trim()) return { ok: false, error: 'text_required' }

  const { prompts } = store.read()
  // Compared after the cut, so two long names that agree in their first 80 characters are the same
  // prompt.
  const old = prompts.find((prompt) => prompt.name.toLowerCase() === wanted.name.toLowerCase())
  const item: SavedPrompt = old
    ? { ...old, text: wanted.text, updatedAt: now }
    : { id: randomBytes(8).toString('hex'), ...wanted, createdAt: now, updatedAt: now }
  // With 200 stored, the count is 200 + 1 - 200 = 1; with 150 it is -49, which `oldest` takes as
  // none. Replacing a prompt adds none, so nothing has to go.
  const gone = old ? [] : oldest([...prompts, item], prompts.length + 1 - MAX_PROMPTS)
  const persisted = store.change((record) => ({
    prompts: old
      ? record.prompts.map((prompt) => (prompt.id === item.id ? item : prompt))
      : [...record.prompts, item].filter((prompt) => !gone.includes(prompt.id)),
  }))

  const warnings = [
    ...(name.trim().length > MAX_NAME ? [`Name shortened to ${MAX_NAME} characters.`] : []),
    ...(text.length > MAX_TEXT ? [`Prompt shortened to ${MAX_TEXT} characters.`] : []),
  ]
  // The item is returned even when the write fails, as the store still holds it; `persisted`
  // appears only then.
  return {
    ok: persisted,
    item,
    ...(warnings.length > 0 && { warnings }),
    ...(gone.length > 0 && { dropped: gone.length }),
    ...(!persisted && { error: 'storage_failed', persisted }),
  }
}

export function deletePrompt(id: unknown): Reply {
  const wanted = String(id ?? '')
  if (!wanted) return { ok: false, error: 'invalid_id' }
  if (!store.read().prompts.some((prompt) => prompt.id === wanted))
    return { ok: false, error: 'No prompt matched that id.' }
  // The id is known to exist by now, so false can only come from the write.
  return store.change(({ prompts }) => ({ prompts: prompts.filter((prompt) => prompt.id !== wanted) }))
    ? { ok: true }
    : { ok: false, error: 'Could not write the prompt library to disk.' }
}

/**
 * The saved prompts that a message names: in quotes, or beside the word "prompt". To the model they are orders, so
 * none comes along unasked.
 */
export function promptsForModel(message: string): SavedPrompt[] {
  const said = oneLine(message)
  return listPrompts().filter(({ name }) => isNamed(oneLine(name), said))
}

const OPENED = /["'`“”„‘’«»] ?$/
const CLOSED = /^ ?["'`“”„‘’«»]/
const PROMPT = '(?:prompt|(?:ال)?برومبت|(?:ال)?موجّ?ه)'
/**
 * `\b` knows ASCII letters only, so the edges of the Arabic words are checked by Unicode classes.
 * Marks count as part of a word.
 */
const AFTER_WORD = new RegExp(`(?<![\\p{L}\\p{M}\\p{N}])${PROMPT}:? $`, 'u')
const BEFORE_WORD = new RegExp(`^ ${PROMPT}(?![\\p{L}\\p{M}\\p{N}])`, 'u')
const IN_WORD = /[\p{L}\p{M}\p{N}]/u

/**
 * Both texts must have come through `oneLine`, and the name must not be empty: `indexOf` would
 * find an empty one at the end without ceasing.
 */
function isNamed(name: string, said: string): boolean {
  // A later mention may count where an earlier one doesn't, as in `weekly report: run "weekly
  // report"`.
  for (let at = said.indexOf(name); at >= 0; at = said.indexOf(name, at + 1)) {
    const before = said.slice(0, at)
    const after = said.slice(at + name.length)
    if (OPENED.test(before) && CLOSED.test(after)) return true
    // The far side is checked too, or "prompt weekly reports" would name `weekly report`.
    if (AFTER_WORD.test(before) && !IN_WORD.test(after.charAt(0))) return true
    if (BEFORE_WORD.test(after) && !IN_WORD.test(before.slice(-1))) return true
  }
  return false
}

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim().toLowerCase()

const oldest = (prompts: SavedPrompt[], count: number): string[] =>
  prompts
    .toSorted((a, b) => a.updatedAt - b.updatedAt)
    .slice(0, Math.max(0, count))
    .map((prompt) => prompt.id)

/** What the file holds, which people may have edited. */
function readPrompts(stored: unknown[], now = Date.now()): SavedPrompt[] {
  const byId = new Map<string, SavedPrompt>()
  for (const raw of stored) {
    const prompt = readPrompt(raw, now)
    if (prompt && !byId.has(prompt.id)) byId.set(prompt.id, prompt)
  }
  // The first entry with an id wins, and the limit goes by place in the file, not by age.
  return [...byId.values()].slice(0, MAX_PROMPTS)
}

function readPrompt(raw: unknown, now: number): SavedPrompt | null {
  if (!isRecord(raw)) return null
  const kept = {
    id: trimmedText(raw.id),
    name: trimmedText(raw.name).slice(0, MAX_NAME),
    text: textIn(raw.text).slice(0, MAX_TEXT),
  }
  // An entry without an id is dropped, not given a new one.
  if (!kept.id || !kept.name || !kept.text.trim()) return null
  const createdAt = timeOr(raw.createdAt, now)
  // A missing change time falls back to the creation time, and a missing creation time to the time
  // of reading.
  return { ...kept, createdAt, updatedAt: timeOr(raw.updatedAt, createdAt) }
}

const timeOr = (value: unknown, other: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : other
