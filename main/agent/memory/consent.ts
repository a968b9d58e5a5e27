import { join } from 'node:path'
import { PUSHES } from '../../../shared/bridge/index.ts'
import { platform } from '../../platform/index.ts'
import { readFolderFile } from '../../services/files/folderFile.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'
import { getSettings } from '../../services/settings/store.ts'
import { workspaceOf, writeNote } from './folderStore.ts'
import { hasForeignSkills } from './ownSkills.ts'
import { tell } from './told.ts'
import { isTrackedNote as isTracked } from './trackedNote.ts'

const MARKER = 'skills-trusted'

/** The folders whose skills and notes the user trusts. A clone may bring a marker along, but not this list. */
const trusted = jsonStore<string[]>(
  () => join(platform().paths.userData(), 'trusted-folders.json'),
  (raw) => (Array.isArray(raw) ? raw.filter((item) => typeof item === 'string') : null),
  () => [],
)

/** For the life of the program: the user is called once for a folder. */
const asked = new Set<string>()

/**
 * Whether the folder's own skills may be used. One that has none but what this program has written there needs no
 * consent, unless there are to be no skills.
 */
export async function maySkillsBeUsed(workspace: string): Promise<boolean> {
  if (getSettings().trustWorkspaceSkills === 'never') return false
  const folder = workspaceOf(workspace)
  if (!folder || !hasForeignSkills(folder)) return true
  return consents(folder)
}

/**
 * Whether a note in the `.varova` of a workspace may be shown and written to. What git tracks came with the folder, and
 * so did a layer of the user model, which we never make. Without git a stranger's notes can't be told from our own:
 * that is why nothing in them is more than a hint.
 */
export async function mayNoteBeUsed(workspace: string, name: string): Promise<boolean> {
  const folder = workspaceOf(workspace)
  if (!folder) return false
  const file = readFolderFile(folder, join('.varova', name), 1)
  if (!file || (name !== 'dna.json' && !(await isTracked(file.path)))) return true
  return consents(folder)
}

/** The user's own consent, on disk and in the user-data folder. */
export function trustFolder(workspace: string): boolean {
  const folder = workspaceOf(workspace)
  if (!folder) return false
  try {
    trusted.change((folders) => [...new Set([...folders, folder])])
    tell()
    writeNote(folder, MARKER, new Date().toISOString())
    return true
  } catch (error) {
    logLine('warn', 'memory', `The consent for ${folder} could not be kept: ${error}`)
    return false
  }
}

/** Asks the user when nobody has said anything yet. The run goes on without an answer. */
async function consents(folder: string): Promise<boolean> {
  const setting = getSettings().trustWorkspaceSkills
  if (setting === 'always' || setting === 'never') return setting === 'always'
  if (await isTrusted(folder)) return true
  // A page that has been loaded anew, or has left the folder and come back, knows nothing of the open question.
  const isKnown = asked.has(folder)
  platform().send(PUSHES.onDnaEvent, { type: 'skills-trust', payload: { workspace: folder, isKnown } })
  if (!isKnown) logLine('info', 'memory', `The skills and notes of ${folder} wait for the user's consent`)
  asked.add(folder)
  return false
}

async function isTrusted(folder: string): Promise<boolean> {
  if (trusted.read().includes(folder)) return true
  const marker = readFolderFile(folder, join('.varova', MARKER), 1)
  return marker !== null && !(await isTracked(marker.path))
}

/** For tests. */
export const forgetAsked = (): void => asked.clear()
