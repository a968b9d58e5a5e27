import { basename, dirname, join, resolve } from 'node:path'
import type { AskReason } from '../../../shared/run/events.ts'
import type { ApprovalRequest } from '../../../shared/run/run.ts'
import { realLocation } from '../../services/files/realLocation.ts'

/** Where the changes of a request really land, wherever links lead. */
export async function placesOf(
  { writes, payload }: Pick<ApprovalRequest, 'writes' | 'payload'>,
  workspace: string,
): Promise<string[]> {
  const paths = writes ?? (payload.path === undefined ? [] : [payload.path])
  const places = await Promise.all(paths.map((path) => landingPlaces(resolve(workspace, path))))
  return [...new Set(places.flat())]
}

/** A text goes where a link leads, but a file that is moved takes the place of the link itself. */
async function landingPlaces(path: string): Promise<string[]> {
  const folder = await realLocation(dirname(path))
  const entry = join(folder?.path ?? dirname(path), basename(path))
  return [entry, (await realLocation(path))?.path ?? entry]
}

/** What git, an editor or the shell runs by itself. */
const STARTS_PROGRAMS = new RegExp(
  [
    String.raw`[\\/]\.(?:git|githooks|husky)(?:[\\/]|$)`,
    String.raw`[\\/]hooks[\\/](?:pre|post|commit|prepare-commit)-[a-z-]+$`,
    String.raw`[\\/]\.(?:gitconfig|envrc|npmrc|profile|(?:bash|z)(?:rc|env|shrc|shenv|_?profile|_?login|_?logout))$`,
    String.raw`[\\/]\.config[\\/]git(?:[\\/]|$)`,
    String.raw`[\\/]\.vscode(?:[\\/]tasks\.json)?$`,
    String.raw`[\\/]hooks(?:\.json|-trusted)$`,
  ].join('|'),
  'i',
)

/** Which commands are refused. */
const POLICY = /[\\/]\.varova(?:[\\/]policy\.json)?$/i

/** What is learned of the user, and their word that a folder's skills and notes may be used. */
const LEARNED =
  /[\\/]\.varova[\\/](?:(?:dna|continuity|memory-[^\\/]*|playbook[^\\/]*)\.json|playbook\.md|skills-trusted)$/i

/** Why a change there is shown to the user in every mode. Null for any other place. */
export function askReason(place: string): AskReason | null {
  if (POLICY.test(place)) return 'policy'
  if (STARTS_PROGRAMS.test(place)) return 'programs'
  return LEARNED.test(place) ? 'memory' : null
}
