import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { textIn, wholeIn } from '../fields.ts'
import { tell } from '../told.ts'
import { addFeedback } from './learn.ts'
import { NAME_CAP, PROFILE_LISTS, profileItems, ROLE_CAP, TEXT_CAP } from './record.ts'
import { changeDNA, emitDNAEvent } from './store.ts'

type Edit = (dna: UserDNA, id: string, patch: Record<string, unknown> | null) => UserDNA | null

/** What the user may change of the model by hand. Null when there is nothing of the kind. */
const EDITS = new Map<unknown, Edit>([
  ['profile', (dna, _id, patch) => patch && { ...dna, profile: editedProfile(dna.profile, patch) }],
  ['patterns', (dna, id, patch) => (patch ? changePattern(dna, id, patch) : removePattern(dna, id))],
  [
    'feedback',
    (dna, id, patch) => {
      if (id) return removeFeedback(dna, id)
      return patch && addFeedback(dna, { kind: patch.kind, note: String(patch.note ?? '') })
    },
  ],
])

/** An edit that the user has made on the page. What they write there is theirs, and stays as it is. */
export function editDNA(input: unknown): { ok: boolean } {
  const { section, id, patch } = isRecord(input) ? input : {}
  const edit = EDITS.get(section)
  if (!edit) return { ok: false }
  const ok = changeDNA((dna) => {
    const edited = edit(dna, String(id ?? ''), isRecord(patch) ? patch : null)
    return edited && { ...edited, stats: { ...edited.stats, updatedAt: Date.now() } }
  })
  if (ok) {
    tell()
    emitDNAEvent('updated', { reason: section })
  }
  return { ok }
}

/** A member of the patch replaces the whole member; an empty one takes it away. */
function editedProfile(profile: UserDNA['profile'], patch: Record<string, unknown>): UserDNA['profile'] {
  const { name: oldName, role: oldRole, ...edited } = profile
  for (const key of PROFILE_LISTS) if (key in patch) edited[key] = profileItems(patch[key])
  const name = 'name' in patch ? textIn(patch.name, NAME_CAP) : oldName
  const role = 'role' in patch ? textIn(patch.role, ROLE_CAP) : oldRole
  return { ...(name && { name }), ...(role && { role }), ...edited }
}

function changePattern(dna: UserDNA, id: string, patch: Record<string, unknown>): UserDNA | null {
  const found = dna.patterns.find((pattern) => pattern.id === id)
  if (!found) return null
  const text = textIn(patch.text, TEXT_CAP) || found.text
  const count = typeof patch.count === 'number' ? wholeIn(patch.count, 1, 10_000) : found.count
  return {
    ...dna,
    patterns: dna.patterns.map((pattern) => (pattern === found ? { ...found, text, count } : pattern)),
  }
}

function removePattern(dna: UserDNA, id: string): UserDNA | null {
  const patterns = dna.patterns.filter((pattern) => pattern.id !== id)
  return patterns.length < dna.patterns.length ? { ...dna, patterns } : null
}

/** The page names an entry by its time, or by its words. */
function removeFeedback(dna: UserDNA, id: string): UserDNA | null {
  const feedback = dna.feedback.filter(({ ts, note }) => String(ts) !== id && note !== id)
  return feedback.length < dna.feedback.length ? { ...dna, feedback } : null
}
