/*
 * Looks through a workspace for what can be previewed and returns a short, ordered list. Commands
 * that start a development server come first, then built folders, then the page at the top, and
 * last the newest single files. The order of the pushes is the order of the result, and the cut at
 * the end drops from the back.
 */
import { lstat, readdir } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'
import { hasFile } from './contained.ts'
import { customCommand, devScriptOf } from './dev/plan.ts'
import { pythonPlan } from './dev/pythonPlan.ts'
import { artifactKind, artifactLabel } from './fileTypes.ts'

const MOST = 6
const BUILT = ['dist', 'build', 'out', 'public']
/** Where files lie that were made to be looked at. */
const ARTIFACT_FOLDERS = ['', 'reports', 'docs', 'dist', 'out', 'assets', 'exports']

/** What a workspace has to look at, the likeliest first. There is always something: the folder itself. */
export async function detectTargets(workspace: string): Promise<PreviewTarget[]> {
  const dir = resolve(workspace.trim())
  const script = devScriptOf(dir)
  // A plan that fails counts as no Python project, so the other targets are still found.
  const python = await pythonPlan(dir).catch(() => null)
  const command = customCommand()
  const targets: PreviewTarget[] = []
  if (script) targets.push({ kind: 'dev', label: `npm run ${script.name}`, dir })
  if (python) targets.push({ kind: 'dev', label: python.label, dir, runtime: 'python' })
  if (hasFile(dir, 'go.mod')) targets.push({ kind: 'dev', label: 'go run .', dir, runtime: 'go' })
  if (command) targets.push({ kind: 'dev', label: command, dir, runtime: 'custom' })
  for (const name of BUILT) {
    const folder = join(dir, name)
    if (hasFile(folder, 'index.html')) targets.push({ kind: 'static', label: `${name}/`, dir: folder })
  }
  // For a page or an artifact, "dir" holds the path of the file itself.
  const page = join(dir, 'index.html')
  if (hasFile(dir, 'index.html')) targets.push({ kind: 'file', label: 'index.html', dir: page })
  // Decided before artifacts are added, so a folder with nothing but reports still offers itself
  // first.
  if (targets.length === 0) targets.push({ kind: 'static', label: 'folder — built-in static server', dir })
  const artifacts = (await newestArtifacts(dir)).map((file) => ({
    kind: 'artifact' as const,
    label: `${basename(file)} — ${artifactLabel(file)}`,
    dir: file,
  }))
  // Two targets leave room for four artifacts, six leave none.
  return [...targets, ...artifacts].slice(0, MOST)
}

async function newestArtifacts(workspace: string): Promise<string[]> {
  const files = await Promise.all(
    ARTIFACT_FOLDERS.map(async (name) => {
      const folder = join(workspace, name)
      // A folder that is missing or can't be read adds no names.
      const names = await readdir(folder).catch(() => [])
      return names.filter((file) => artifactKind(file)).map((file) => join(folder, file))
    }),
  )
  const dated = await Promise.all(
    files.flat().map(async (path) => {
      // A link is not followed: it may lead out of the workspace.
      const found = await lstat(path).catch(() => null)
      // Links, folders with a file's name and files gone since the listing become empty lists,
      // which flat() removes.
      return found?.isFile() ? [{ path, changed: found.mtimeMs }] : []
    }),
  )
  return dated
    .flat()
    .sort((one, other) => other.changed - one.changed)
    .map(({ path }) => path)
}
