import type { SearchHit, TreeEntry } from '../workspace/files.ts'
import { request } from './member.ts'

/** Files of the open workspace. */
export const FILES = {
  readDir: request<(root: string) => TreeEntry | null>('plm:fs:readDir'),
  readFile: request<(path: string) => string>('plm:fs:readFile'),
  writeFile: request<(path: string, content: string) => true>('plm:fs:writeFile'),
  createFile: request<(path: string, content?: string) => true>('plm:fs:createFile'),
  createDir: request<(path: string) => true>('plm:fs:createDir'),
  deletePath: request<(path: string) => true>('plm:fs:deletePath'),
  renamePath: request<(oldPath: string, newPath: string) => true>('plm:fs:renamePath'),
  searchFiles:
    request<(root: string, pattern: string, include?: string) => SearchHit[]>('plm:fs:searchFiles'),
  workspaceSet: request<(workspace: string) => { ok: boolean; workspace: string }>('plm:workspace:set'),
}
