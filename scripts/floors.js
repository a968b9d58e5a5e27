// Holds ARCHITECTURE.md true: an import goes down, never up, every path that the page names is there, and every setting
// has somebody who reads it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { parseSync } from 'vite'

/**
 * From the ground up. Folders on one line may use each other. A file belongs to the longest path that fits;
 * `*` stands for the files of a folder, without those of its own folders.
 */
const MAIN_HALF = [
  ['shared'],
  ['main/platform'],
  ['main/services/*', 'main/services/net'],
  ['main/services/log'],
  ['main/services/files'],
  [
    'main/services/projectTests.ts',
    'main/services/workspaceMemory.ts',
    'main/services/device.ts',
    'main/services/slash.ts',
  ],
  [
    'main/services/approvals',
    'main/services/browser',
    'main/services/safety',
    'main/services/sessions',
    'main/services/settings',
  ],
  ['main/services/shell'],
  ['main/services/prompts.ts', 'main/services/flows', 'main/services/library', 'main/services/wiki'],
  ['main/services/git'],
  [
    'main/services/checkpoints',
    'main/services/isolation',
    'main/services/privacy',
    'main/services/processes',
    'main/services/terminals',
    'main/services/updates',
    'main/services/feedback.ts',
    'main/services/metrics.ts',
    'main/services/notifications.ts',
    'main/services/profile.ts',
    'main/services/securityStatus.ts',
  ],
  ['main/services/preview'],
  ['main/services/uiProbe'],
  ['main/agent/providers', 'main/agent/engine/records'],
  ['main/agent/prompts', 'main/agent/skills', 'main/agent/memory', 'main/agent/plugins', 'main/agent/gates'],
  [
    'main/agent/engine/context',
    'main/agent/engine/session',
    'main/agent/engine/hooks',
    'main/agent/engine/*',
  ],
  ['main/agent/toolkit', 'main/agent/rpc'],
  ['main/agent/code', 'main/agent/mcp', 'main/agent/web', 'main/agent/documents'],
  ['main/agent/tools'],
  ['main/agent/engine'],
  ['main/ipc'],
  [
    'main/entries/desktop',
    'main/entries/cli',
    'main/entries/api',
    'main/entries/schedule',
    'main/entries/remote',
    'main/entries/runs',
  ],
  ['main/app', 'main/index.ts'],
]

const PAGE = [
  ['shared'],
  ['src/i18n', 'src/lib'],
  ['src/store', 'src/commands'],
  ['src/hooks'],
  ['src/components/icons', 'src/components/ui'],
  ['src/components/approval', 'src/components/composer', 'src/components/diff', 'src/components/editor'],
  ['src/components'],
  ['src/components/shell', 'src/boot', 'src/main.tsx'],
]

/** The ways a run is started know nothing of each other; only what they share is open to them. */
const ENTRIES = /^main\/entries\/(?!runs\/)[^/]+/

/** Stored, and without a reader on purpose: the taint gates always hold, and the others are for the settings alone. */
const UNREAD = new Set(['taintAware', 'sidebarWidth', 'lastModelWarning'])

const problems = ['shared', 'main', 'src'].flatMap(sources).flatMap((file) =>
  importsOf(file).flatMap((target) => {
    const fault = faultOf(file, target)
    return fault ? [`${file} imports ${target}: ${fault}`] : []
  }),
)
problems.push(...missingPaths(), ...unreadSettings())
for (const problem of problems) process.stdout.write(`${problem}\n`)
process.exit(problems.length === 0 ? 0 : 1)

/** Paths stand in backticks; the tables of owners leave out the half that they speak of. */
function missingPaths() {
  const named = readFileSync('ARCHITECTURE.md', 'utf8').matchAll(
    /`([\w.]+(?:\/[\w.]+)*(?:\/|\.(?:ts|js|css)))`/g,
  )
  const homes = ['', 'shared', 'main', 'main/agent', 'main/services', 'main/agent/engine', 'src/components']
  return [...new Set([...named].map(([, path = '']) => path))]
    .filter((path) => path.includes('/') && !homes.some((home) => existsSync(join(home, path))))
    .map((path) => `ARCHITECTURE.md names ${path}, which is not there`)
}

/** A switch that nobody reads lies to the user. What speaks of a setting, by either of its names, counts as a reader. */
function unreadSettings() {
  const readers = ['main', 'src']
    .flatMap(sources)
    .filter(
      (file) =>
        !file.startsWith('src/components/settings/') && file !== 'src/store/settings/safetyPresets.ts',
    )
  const words = new Set(readers.flatMap((file) => readFileSync(file, 'utf8').match(/\w+/g) ?? []))

  const [record = ''] = readFileSync('shared/settings/settings.ts', 'utf8').split(
    'export const DEFAULT_SETTINGS',
  )
  const members = [...record.matchAll(/\b(\w+)\??: /g)].map(([, member = '']) => member)
  const table = readFileSync('shared/settings/fields.ts', 'utf8')
  const fields = [...table.matchAll(/\b(\w+): field\(\s*'(?:\w+\.)?(\w+)'/g)]
  const isRead = (/** @type {string} */ member) =>
    words.has(member) || fields.some(([, name = '', of]) => of === member && words.has(name))
  return [...new Set([...members, ...fields.map(([, , member = '']) => member)])]
    .filter((member) => !UNREAD.has(member) && !isRead(member))
    .map((member) => `shared/settings/ has "${member}", which nobody reads`)
}

/** @param {string} file @param {string} target */
function faultOf(file, target) {
  const half = file.startsWith('src/') ? PAGE : MAIN_HALF
  const from = floorOf(file, half)
  const to = floorOf(target, half)
  if (from === null) return 'it stands on no floor: give it one in scripts/floors.js'
  if (to === null) {
    if (half === PAGE) return 'the page reaches the main half through the bridge alone'
    return target.startsWith('src/') ? 'the main half knows nothing of the page' : 'it stands on no floor'
  }
  if (to > from) return 'an import goes down, never up'
  const entry = file.match(ENTRIES)?.[0]
  const other = target.match(ENTRIES)?.[0]
  return entry && other && entry !== other ? 'the entries know nothing of each other' : null
}

/** @param {string} file @param {string[][]} floors @returns {number | null} */
function floorOf(file, floors) {
  let best = { length: -1, floor: -1 }
  for (const [floor, folders] of floors.entries()) {
    for (const folder of folders) {
      const single = folder.endsWith('/*')
      const path = single ? folder.slice(0, -2) : folder
      const fits = single ? dirname(file) === path : file === path || file.startsWith(`${path}/`)
      const length = path.length + (single ? 1 : 0)
      if (fits && length > best.length) best = { length, floor }
    }
  }
  return best.floor < 0 ? null : best.floor
}

/** @param {string} folder @returns {string[]} */
function sources(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return sources(path)
    return /\.(ts|tsx|js)$/.test(entry.name) && !/\.(test|d)\.tsx?$/.test(entry.name) ? [path] : []
  })
}

/** The project's own files that a file imports. @param {string} file @returns {string[]} */
function importsOf(file) {
  const text = readFileSync(file, 'utf8')
  const { module } = parseSync(file, text)
  const statics = module.staticImports.map((found) => found.moduleRequest.value)
  const reexports = module.staticExports.flatMap((found) =>
    found.entries.flatMap((entry) => (entry.moduleRequest ? [entry.moduleRequest.value] : [])),
  )
  const dynamics = module.dynamicImports.map(({ moduleRequest }) =>
    text.slice(moduleRequest.start, moduleRequest.end).replace(/^['"`]|['"`]$/g, ''),
  )
  return (
    [...statics, ...reexports, ...dynamics]
      // A style sheet, a picture or a table knows nothing, so whoever needs it may read it.
      .filter((target) => target.startsWith('.') && !/\.(css|svg|json)(\?|$)/.test(target))
      .map((target) => relative('.', resolve(dirname(file), target.replace(/\?.*$/, ''))))
  )
}
