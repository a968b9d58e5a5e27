/*
 * Picks what a workspace shows when nobody has chosen, and only looks: it starts no server.
 * `findPreviewEntry` takes the path itself when that is a page, then a page in or below the
 * folder, then a development server for npm, Python or Go, in this order. Null means that nothing
 * fits.
 */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import type { DevRuntime } from '../../../shared/workspace/preview.ts'
import { isFolder } from '../files/isFolder.ts'
import { hasFile } from './contained.ts'
import { devScriptOf } from './dev/plan.ts'
import { isHtml } from './fileTypes.ts'

/** What of a workspace is shown without anybody choosing. */
export type PreviewEntry =
  | { kind: 'static'; dir: string; startPath: string; label: string }
  | { kind: 'dev'; dir: string; runtime: DevRuntime; label: string }

/**
 * `dist` and `build` are not among them, so a built page in there is found.
 */
const SKIPPED = new Set(['node_modules', 'coverage', 'vendor', '__pycache__'])
const DEPTH = 3

/** A page goes before a development server, which the user would have to be asked for. */
export async function findPreviewEntry(workspace: string): Promise<PreviewEntry | null> {
  if (isHtml(workspace) && hasFile(workspace, '')) {
    return { kind: 'static', dir: dirname(workspace), startPath: workspace, label: basename(workspace) }
  }
  if (!(await isFolder(workspace))) return null
  const page = await findPage(workspace)
  if (page) {
    const dir = dirname(page)
    const label = relative(workspace, page).replaceAll('\\', '/')
    return { kind: 'static', dir, startPath: dir, label }
  }
  const dev = (runtime: DevRuntime, label: string) =>
    ({ kind: 'dev', dir: workspace, runtime, label }) as const
  const script = devScriptOf(workspace)
  if (script) return dev('npm', `npm run ${script.name}`)
  // The label only names the choice. `devPlan` may run the same folder differently, such as with
  // `-m uvicorn main:app`.
  const python = ['manage', 'app', 'main', 'server', 'run'].find((name) => hasFile(workspace, `${name}.py`))
  if (python) return dev('python', `python ${python}.py`)
  return hasFile(workspace, 'go.mod') ? dev('go', 'go run .') : null
}

/** Any page of the folder itself, or else the first `index.html` below it. */
async function findPage(workspace: string): Promise<string | null> {
  const entries = await entriesOf(workspace)
  const page = entries.find((entry) => entry.isFile() && isHtml(entry.name))
  if (page) return join(workspace, page.name)
  let folders = foldersIn(workspace, entries)
  // Goes level by level, so `b/index.html` wins over `a/x/index.html`. The break below spares
  // reading a level that would not be searched.
  for (let depth = 1; depth <= DEPTH; depth++) {
    const found = folders.find((folder) => hasFile(folder, 'index.html'))
    if (found) return join(found, 'index.html')
    if (depth === DEPTH) break
    const below: string[] = []
    for (const folder of folders) below.push(...foldersIn(folder, await entriesOf(folder)))
    folders = below
  }
  return null
}

/**
 * A folder that can't be read counts as empty, and the search goes on.
 */
const entriesOf = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => [])

/**
 * A symbolic link is no directory to a `Dirent`, so links are not followed and can't lead in
 * circles.
 */
const foldersIn = (folder: string, entries: readonly Dirent[]): string[] =>
  entries
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && !SKIPPED.has(entry.name))
    .map((entry) => join(folder, entry.name))
