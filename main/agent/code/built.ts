import { join } from 'node:path'
import { programFolder } from '../../services/updates/folder.ts'

/** Where a script stands that is a build of its own, for the window and the command line alike. */
export const builtScript = (name: 'thread' | 'debugAdapter'): string =>
  join(programFolder(), 'dist', 'code', `${name}.js`)
