import { mkdirSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { platform } from '../../../platform/index.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'

/** A server is somebody else's program: of our environment it gets what any program needs, and no key. */
const PASSED_ON = new Set(
  `PATH HOME USERPROFILE APPDATA LOCALAPPDATA PROGRAMFILES PROGRAMFILES(X86) COMMONPROGRAMFILES SYSTEMROOT SYSTEMDRIVE
  WINDIR COMSPEC PATHEXT PROCESSOR_ARCHITECTURE TEMP TMP TMPDIR USER USERNAME SHELL TERM LANG LC_ALL LC_CTYPE TZ DISPLAY
  XDG_CONFIG_HOME XDG_CACHE_HOME XDG_DATA_HOME XDG_RUNTIME_DIR`.split(/\s+/),
)

const isWindows = process.platform === 'win32'
/** Windows takes two spellings of one name for one variable. */
const keyOf = (name: string): string => (isWindows ? name.toUpperCase() : name)

/** The environment of a server: a few variables of ours, then those that the user has set for it. */
export function mcpChildEnv(own: MCPServerConfig['env']): NodeJS.ProcessEnv {
  const given = Object.entries(own ?? {}).filter(([name, value]) => name && typeof value === 'string')
  const replaced = new Set(given.map(([name]) => keyOf(name)))
  const inherited = Object.entries(process.env).filter(
    ([name]) => PASSED_ON.has(keyOf(name)) && !replaced.has(keyOf(name)),
  )
  return Object.fromEntries([...inherited, ...given])
}

let openFolder = ''

/** The folder that the window shows. Servers that work in "${workspace}" follow it at their next use. */
export function setMcpWorkspace(folder: string): void {
  openFolder = folder.trim()
}

function currentWorkspace(): string | null {
  const folder = openFolder || getSettings().recentPaths[0]
  if (!folder) return null
  return statSync(folder, { throwIfNoEntry: false })?.isDirectory() ? folder : null
}

export const PLACEHOLDER = '$' + '{workspace}'

const resolvePlaceholders = (text: string): string =>
  text.includes(PLACEHOLDER) ? text.replaceAll(PLACEHOLDER, () => currentWorkspace() ?? homedir()) : text

/**
 * Where a server runs. Never the folder that we were started in: an interpreter may load modules from there, and nobody
 * has chosen it.
 */
export function resolveServerCwd({ cwd = '' }: MCPServerConfig): string {
  const folder = resolvePlaceholders(String(cwd).trim())
  return folder ? resolve(currentWorkspace() ?? homedir(), folder) : homedir()
}

export interface SpawnTarget {
  program: string
  args: string[]
}

export function resolveSpawnTarget({ command = '', args }: MCPServerConfig): SpawnTarget {
  const program = resolvePlaceholders(String(command).trim())
  const given = (Array.isArray(args) ? args : []).map((argument) => resolvePlaceholders(String(argument)))
  return { program, args: NPX.test(program) ? ['--prefix', runnerFolder(), ...given] : given }
}

const NPX = /(?:^|[\\/])npx(?:\.\w+)?$/i

/**
 * By itself `npx` runs what lies in the `node_modules` of the folder that it stands in, and asks the registry that this
 * folder names: opening somebody's clone would run their code.
 */
const runnerFolder = (): string => join(platform().paths.userData(), 'mcp-runner')

/** Where `npm` keeps the settings of the whole machine, by the `npx` beside it. */
const machineSettings = new Map<string, Promise<string>>()

/**
 * What `npx` needs to work in a folder of ours: the folder, without which it fails, and the settings of the whole
 * machine, such as a company's registry and certificates. It would look for those in our folder too.
 */
export async function prepareRunner({ program }: SpawnTarget): Promise<NodeJS.ProcessEnv> {
  if (!NPX.test(program)) return {}
  mkdirSync(runnerFolder(), { recursive: true })
  const asked = machineSettings.get(program) ?? findMachineSettings(program)
  machineSettings.set(program, asked)
  const file = await asked
  return file ? { npm_config_globalconfig: file } : {}
}

async function findMachineSettings(npx: string): Promise<string> {
  const npm = npx.replace(/npx(?=(?:\.\w+)?$)/i, 'npm')
  const options = { cwd: runnerFolder(), env: mcpChildEnv({}), timeoutMs: 10_000 }
  const { code, stdout } = await runProgram(npm, ['config', 'get', 'globalconfig'], options)
  return code === 0 ? stdout.trim() : ''
}
