import { dirname, relative } from 'node:path'
import { isInside } from './roots.ts'

/** A folder and those above it, up to the workspace. One that lies elsewhere stands alone. */
export const foldersUp = (folder: string, workspace: string): string[] =>
  relative(workspace, folder) === '' || !isInside(workspace, folder)
    ? [folder]
    : [folder, ...foldersUp(dirname(folder), workspace)]

/** The folders above one, up to the workspace. */
export const foldersAbove = (folder: string, workspace: string): string[] =>
  foldersUp(folder, workspace).slice(1)
