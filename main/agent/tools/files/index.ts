/*
 * Gathers the executors for listing, reading, searching, writing, moving and deleting into one
 * record, keyed by tool name; it adds no checks of its own.
 */
import type { ToolExecutor } from '../../toolkit/context.ts'
import { fsBrowse, workspaceMap } from './browse.ts'
import { deletePath } from './delete.ts'
import { readImage } from './image.ts'
import { movePath } from './move.ts'
import { listDir, readFile } from './read.ts'
import { searchGrep } from './search/grep.ts'
import { globFiles, searchFiles } from './search/search.ts'
import { editFile } from './write/edit.ts'
import { multiEdit } from './write/multiEdit.ts'
import { multiFileEdit } from './write/multiFileEdit.ts'
import { writeFile } from './write/write.ts'

/**
 * `read_file` and `list_dir` also write their key into their error texts, so a renamed key has to
 * be changed there too.
 */
export const fileTools: Record<string, ToolExecutor> = {
  list_dir: listDir,
  read_file: readFile,
  read_image: readImage,
  fs_browse: fsBrowse,
  workspace_map: workspaceMap,
  search_files: searchFiles,
  glob_files: globFiles,
  search_grep: searchGrep,
  write_file: writeFile,
  edit_file: editFile,
  multi_edit: multiEdit,
  multi_file_edit: multiFileEdit,
  move_path: movePath,
  delete_path: deletePath,
}
