import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { PLUGIN_SOURCES, type PluginInfo } from '../../../shared/learned/plugins.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../../services/files/atomicWrite.ts'
import { jsonText } from '../../services/files/jsonStore.ts'
import { PLUGIN_ID, type PluginManifest } from './manifest.ts'

/** As it lies on the disk, where people edit it: only its id is certain. */
export type StoredManifest = Record<string, unknown> & { id: string }

/** One folder for each plugin, named by its id. Nothing of it is kept in memory. */
export const pluginsRoot = (): string => join(platform().paths.userData(), 'plugins')

export const pluginFolder = (id: string): string => join(pluginsRoot(), assertPluginId(id))

export const pluginFile = (id: string): string => join(pluginFolder(id), 'plugin.json')

/** Every id from outside passes here before it becomes part of a path. */
export function assertPluginId(raw: unknown): string {
  if (typeof raw === 'string' && PLUGIN_ID.test(raw)) return raw
  throw new Error(`PLUGIN_INVALID_ID: id must match ${PLUGIN_ID.source} (no path separators or traversal)`)
}

export const listPlugins = (): PluginInfo[] => readAllManifests().map(toInfo)

/** By id. What is no plugin is passed over. */
export function readAllManifests(): StoredManifest[] {
  return foldersIn(pluginsRoot())
    .flatMap((id) => readManifest(id) ?? [])
    .sort((one, other) => one.id.localeCompare(other.id))
}

export function readManifest(id: string): StoredManifest | null {
  if (!PLUGIN_ID.test(id)) return null
  try {
    const manifest = parseRecord(withoutMark(readFileSync(pluginFile(id), 'utf8')))
    return manifest?.id === id ? { ...manifest, id } : null
  } catch {
    return null
  }
}

export const writeManifest = (id: string, manifest: PluginManifest | StoredManifest): Promise<void> =>
  writeAtomic(pluginFile(id), jsonText(manifest))

/** Some editors begin a file with a byte-order mark, which is no JSON. */
export const withoutMark = (text: string): string => text.replace(/^\uFEFF/, '')

export function toInfo(manifest: StoredManifest): PluginInfo {
  const { id, name, version, description, author, enabled, source, installedAt, mcpServers, prompts } =
    manifest
  return {
    id,
    name: textOr(name, id),
    version: textOr(version, '0.0.0'),
    ...(typeof description === 'string' && { description }),
    ...(typeof author === 'string' && { author }),
    enabled: enabled === true,
    source: PLUGIN_SOURCES.find((known) => known === source) ?? 'file',
    installedAt: typeof installedAt === 'number' ? installedAt : 0,
    mcpCount: listOf(mcpServers).length,
    promptCount: listOf(prompts).length,
    dir: pluginFolder(id),
  }
}

/** What the enabled plugins add to the servers of a run. Their names say whose they are. */
export function enabledPluginMcpServers(): MCPServerConfig[] {
  return readAllManifests()
    .filter(({ enabled }) => enabled === true)
    .flatMap(({ id, mcpServers }) =>
      listOf(mcpServers)
        .filter(isRecord)
        .filter(({ command, url }) => command || url)
        .map((server) => ({
          ...server,
          id: `plugin__${id}__${server.id || server.name}`,
          name: `plugin__${id}__${server.name}`,
          enabled: true,
        })),
    )
}

/** Links are not followed. */
function foldersIn(root: string): string[] {
  try {
    return readdirSync(root, { withFileTypes: true }).flatMap((entry) =>
      entry.isDirectory() ? entry.name : [],
    )
  } catch {
    return []
  }
}

const textOr = (value: unknown, otherwise: string): string =>
  typeof value === 'string' && value !== '' ? value : otherwise

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
