import { lstatSync, realpathSync, statSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { realLocation } from './realLocation.ts'
import { isInside } from './roots.ts'

/**
 * Where something that we keep in a workspace really lies, also before it is there. The folder may be somebody else's
 * work, and a link in it lead anywhere: fails when it leads out.
 */
export async function placeInside(workspace: string, name: string): Promise<string> {
  const place = await realLocation(join(workspace, name))
  if (!place || !isInside(await realpath(workspace), place.path))
    throw new Error(`${name} leads out of the workspace`)
  return place.path
}

/** The same for those who cannot wait. Fails for a link to nothing, too. */
export function placeInsideSync(workspace: string, name: string): string {
  const root = realpathSync(workspace)
  const place = realPlace(join(root, name))
  if (!isInside(root, place)) throw new Error(`${name} is no file of the workspace`)
  return place
}

/** The place of a regular file, or of one to be: a pipe would keep its reader waiting. */
export function filePlaceInside(workspace: string, name: string): string {
  const place = placeInsideSync(workspace, name)
  if (statSync(place, { throwIfNoEntry: false })?.isFile() === false)
    throw new Error(`${name} is no file of the workspace`)
  return place
}

const realPlace = (path: string): string =>
  lstatSync(path, { throwIfNoEntry: false })
    ? realpathSync(path)
    : join(realPlace(dirname(path)), basename(path))
