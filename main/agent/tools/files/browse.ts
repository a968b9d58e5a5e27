/*
 * Draws folders as indented text for the model. One entry point takes a path from anywhere on the
 * machine and, given none, describes the home folder and the drives; the other maps a project and
 * adds facts from its manifests. Both hand a style to the same recursive walk, which spends one
 * budget of entries over the whole tree and reports whether it ran out. A failure on the asked
 * path fails the call, while one deeper down only leaves a gap in the drawing.
 */
import type { Dirent } from 'node:fs'
import { readdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { isFolder } from '../../../services/files/isFolder.ts'
import { linkLabel } from '../../../services/files/links.ts'
import { SEARCH_IGNORED_DIRS } from '../../../services/files/patterns/ignore.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { asOnDisk, expandTilde, resolveInWorkspace } from '../../toolkit/paths.ts'

const FS_BROWSE_MAX_ENTRIES = 300

export async function fsBrowse(args: ToolArgs): Promise<ToolOutcome> {
  const asked = asString(args.path).trim()
  if (asked === '') return ok(await machineOverview())
  const path = asOnDisk(resolve(expandTilde(asked)))
  try {
    const found = await stat(path)
    if (!found.isDirectory())
      return ok(
        `${path} — a file (${formatBytes(found.size)}). Use read_file to read it, or open_path to open it with the OS handler.`,
      )
  } catch (error) {
    return fail(
      `Cannot access ${path}: ${messageOf(error)}\nNot sure of the exact path? Call fs_browse with NO arguments for a machine overview (drives + Home folders), then drill down with fs_browse {path} or list_dir {path}. Use read_file for a known file, open_path to open one.`,
    )
  }
  // Fractions are cut before the limits apply: 2.7 gives 2, 0 gives 1 and 9 gives 3. Levels start
  // at 1 here, so a depth of 1 shows just the folder's own entries.
  const depth = Math.min(3, Math.max(1, Math.floor(asNumber(args.depth, 2))))
  const tree = await drawTree(path, {
    levels: [1, depth],
    maxEntries: FS_BROWSE_MAX_ENTRIES,
    unreadable: '(unreadable)',
    label: async (entry, file) => {
      // Links come first because a directory entry for a link is neither file nor folder. What is
      // none of the three, such as a socket, gets null and is left out.
      if (entry.isSymbolicLink()) return linkLabel(file)
      return entry.isFile() ? entry.name + (await sizeNote(file)) : null
    },
  })
  if (tree.truncated)
    tree.lines.push(`… [truncated at ${FS_BROWSE_MAX_ENTRIES} entries — narrow the path or lower depth]`)
  return ok([`${path}/`, ...tree.lines].join('\n'))
}

async function sizeNote(file: string): Promise<string> {
  // A file may vanish or be locked after its folder was read; it is then listed without a size
  // instead of failing the whole listing.
  const found = await stat(file).catch(() => null)
  return found ? ` (${formatBytes(found.size)})` : ''
}

const USER_FOLDERS = 'Desktop Documents Downloads Pictures Music Videos Movies Projects dev'.split(' ')

async function machineOverview(): Promise<string> {
  const home = homedir()
  const folders = await foldersAmong(USER_FOLDERS.map((name) => join(home, name)))
  return [
    `HOME: ${home}`,
    ...(process.platform === 'win32' ? ['DRIVES:', ...(await drives())] : ['ROOT: /']),
    '',
    'USER FOLDERS:',
    ...(folders.length === 0 ? ['(none)'] : folders.map((folder) => `${folder}/`)),
    '',
    'Tip: call fs_browse with a path to look inside any folder, or list_dir for a flat listing.',
  ].join('\n')
}

async function drives(): Promise<string[]> {
  const found = await foldersAmong([...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`))
  return found.length === 0 ? ['(none visible)'] : found
}

async function foldersAmong(paths: string[]): Promise<string[]> {
  // The checks run side by side, but the verdicts keep the order of the paths, so the index pairs
  // them.
  const verdicts = await Promise.all(paths.map(isFolder))
  return paths.filter((_, index) => verdicts[index])
}

const WORKSPACE_MAP_MAX_ENTRIES = 220
const WORKSPACE_MAP_DEPTH = 4

const MANIFEST_FILES =
  'package.json pyproject.toml requirements.txt Cargo.toml go.mod pom.xml build.gradle composer.json Gemfile pubspec.yaml mix.exs'.split(
    ' ',
  )

export async function workspaceMap(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // An empty result stands for no path, and the workspace itself is mapped.
  const path = resolveInWorkspace(args.path, ctx) || ctx.workspace
  let names: string[]
  try {
    if (!(await stat(path)).isDirectory()) return fail(`Not a directory: ${path}`)
    // Manifests are looked for among these names only, so one in a subfolder doesn't count.
    names = await readdir(path)
  } catch (error) {
    return fail(`Cannot access ${path}: ${messageOf(error)}`)
  }
  const manifests = [
    ...MANIFEST_FILES.filter((name) => names.includes(name)),
    ...names.filter((name) => name.endsWith('.csproj')),
  ]
  // Levels 0 to 4 make five layers of entries, the top one without indentation.
  const tree = await drawTree(path, {
    levels: [0, WORKSPACE_MAP_DEPTH],
    maxEntries: WORKSPACE_MAP_MAX_ENTRIES,
    hides: (name) => name.startsWith('.') && name !== '.github',
    label: async (entry) => entry.name,
  })
  // This also appears when the folder has entries but all of them are hidden or ignored.
  if (tree.lines.length === 0) tree.lines.push('(empty folder)')
  if (tree.truncated) tree.lines.push(`… [truncated at ${WORKSPACE_MAP_MAX_ENTRIES} entries]`)
  return ok(
    [
      `PROJECT MAP: ${path}`,
      `MANIFESTS: ${manifests.join(', ') || '(none — plain folder)'}`,
      ...(manifests.includes('package.json') ? await packageFacts(join(path, 'package.json')) : []),
      '',
      ...tree.lines,
    ].join('\n'),
  )
}

async function packageFacts(file: string): Promise<string[]> {
  // A missing or malformed package.json becomes null, and the map is printed without these facts.
  const facts = await readFile(file, 'utf8')
    .then((text): unknown => JSON.parse(text))
    .catch(() => null)
  if (!isRecord(facts)) return []
  const keys = (value: unknown, most: number) =>
    isRecord(value) ? Object.keys(value).slice(0, most).join(', ') : ''
  return [
    ['NAME', asString(facts.name)],
    ['SCRIPTS', keys(facts.scripts, 8)],
    ['KEY DEPS', keys(facts.dependencies, 12)],
  ].flatMap(([title, text]) => (text ? [`${title}: ${text}`] : []))
}

interface TreeStyle {
  /** The level of the folder's own entries, which says how far they are indented, and the deepest that is shown. */
  levels: [first: number, last: number]
  maxEntries: number
  hides?(name: string): boolean
  /** How an entry that is no folder is shown; null leaves it out. */
  label(entry: Dirent, path: string): Promise<string | null>
  /** Stands for the contents of a folder that cannot be read. */
  unreadable?: string
}

async function drawTree(root: string, style: TreeStyle): Promise<{ lines: string[]; truncated: boolean }> {
  const lines: string[] = []
  // Shared by all levels of the recursion: what one subfolder uses up is gone for its later
  // siblings.
  let room = style.maxEntries
  let truncated = false

  async function draw(folder: string, level: number): Promise<void> {
    const indent = '  '.repeat(level)
    // A folder that can't be read doesn't stop the walk. Without a text for it in the style, its
    // line simply has nothing below it.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => null)
    if (!entries && style.unreadable) lines.push(indent + style.unreadable)
    for (const entry of entries?.sort(foldersFirst) ?? []) {
      // Skipped names are neither entered nor charged to the budget.
      if (SEARCH_IGNORED_DIRS.has(entry.name) || style.hides?.(entry.name)) continue
      const path = join(folder, entry.name)
      const label = entry.isDirectory() ? `${entry.name}/` : await style.label(entry, path)
      if (label === null) continue
      // Set only when one more entry is due and no room is left: with a limit of 300, exactly 300
      // entries count as complete and the 301st sets it. The flag then ends the outer levels too,
      // each at its next entry to be shown.
      truncated ||= room === 0
      if (truncated) return
      room -= 1
      lines.push(indent + label)
      // Awaited one by one, so that a folder's contents follow its own line and the budget is
      // spent in the order shown. Links to folders aren't entered, which keeps the walk out of
      // cycles.
      if (entry.isDirectory() && level < style.levels[1]) await draw(path, level + 1)
    }
  }
  await draw(root, style.levels[0])
  return { lines, truncated }
}

function foldersFirst(a: Dirent, b: Dirent): number {
  // A folder against a file gives -1 and goes first; two of a kind give 0, and the name decides.
  return Number(b.isDirectory()) - Number(a.isDirectory()) || a.name.localeCompare(b.name)
}
