/*
 * Serves the page's file operations and the choice of its workspace. Paths and patterns pass
 * through strArg, which also gets the argument's name, before the service does the work. Choosing
 * a workspace is the one call here that changes shared state: it moves the root for the file
 * operations and the folder of the MCP servers together.
 */
import { statSync } from 'node:fs'
import type { FILES } from '../../../shared/bridge/files.ts'
import type { QUIET } from '../../../shared/bridge/quiet.ts'
import { setMcpWorkspace } from '../../agent/mcp/client/child.ts'
import {
  createDir,
  createFile,
  deletePath,
  readFile,
  renamePath,
  writeFile,
} from '../../services/files/forPage/operations.ts'
import { isFile, revealFile } from '../../services/files/forPage/reveal.ts'
import { searchFiles } from '../../services/files/forPage/search.ts'
import { readDirTree } from '../../services/files/forPage/tree.ts'
import { setConfineRoot } from '../../services/files/roots.ts'
import type { Forwards } from '../forwards.ts'
import { strArg, textOf } from '../hub.ts'

export const files: Forwards<typeof FILES & typeof QUIET> = {
  readDir: (root) => readDirTree(strArg(root, 'root')),
  readFile: (path) => readFile(strArg(path, 'path')),
  isFile: (path) => isFile(strArg(path, 'path')),
  revealFile: (path) => revealFile(strArg(path, 'path')),
  writeFile: (path, content) => writeFile(strArg(path, 'path'), textOf(content)),
  // Content that is not text makes an empty file instead of being converted.
  createFile: (path, content) => createFile(strArg(path, 'path'), typeof content === 'string' ? content : ''),
  createDir: (path) => createDir(strArg(path, 'path')),
  deletePath: (path) => deletePath(strArg(path, 'path')),
  renamePath: (from, to) => renamePath(strArg(from, 'oldPath'), strArg(to, 'newPath')),
  searchFiles: (root, pattern, include) =>
    searchFiles(
      strArg(root, 'root'),
      strArg(pattern, 'pattern'),
      typeof include === 'string' ? include : undefined,
    ),
  // Trimmed first, so the answer names the folder without surrounding spaces, as it was set.
  workspaceSet: (workspace) => openWorkspace(textOf(workspace).trim()),
}

/** From now on the page's file operations stay in this folder, and servers work in it. What is none changes nothing. */
function openWorkspace(workspace: string): { ok: boolean; workspace: string } {
  // Tested before either setter runs: after a refusal both still point to the previous folder,
  // never one to the old and one to the new.
  const ok = isFolder(workspace)
  if (ok) {
    setConfineRoot(workspace)
    setMcpWorkspace(workspace)
  }
  return { ok, workspace }
}

function isFolder(path: string): boolean {
  try {
    // Throws for a path that doesn't exist, which counts as no folder. A link to a folder is
    // followed and does count.
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
