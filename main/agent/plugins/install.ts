import { existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, readFile, rm, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { PluginInfo, PluginSource } from '../../../shared/learned/plugins.ts'
import { platform } from '../../platform/index.ts'
import { inTurn, writeAtomic } from '../../services/files/atomicWrite.ts'
import { globalSkillsRoot } from '../skills/scopes.ts'
import { syncPluginCommands } from './commands.ts'
import { downloadManifest, type PluginRequest } from './download.ts'
import { type PluginManifest, validateManifest } from './manifest.ts'
import { readPickedFile } from './pickedFile.ts'
import { isAgreed } from './question.ts'
import { STARTER_PLUGINS } from './starters.ts'
import {
  assertPluginId,
  listOf,
  pluginFile,
  pluginFolder,
  pluginsRoot,
  readManifest,
  toInfo,
  withoutMark,
  writeManifest,
} from './store.ts'

const SKILLS_DEPTH = 5

export const installPluginFromFile = async (path: unknown): Promise<PluginInfo> =>
  installPluginFromObject(parsed(await readPickedFile(path), 'file is not valid JSON'), 'file')

export const installPluginFromUrl = async (address: unknown, request: PluginRequest): Promise<PluginInfo> =>
  installPluginFromObject(parsed(await downloadManifest(address, request), 'URL did not return JSON'), 'url')

export async function installStarter(id: unknown): Promise<PluginInfo> {
  const starter = STARTER_PLUGINS.find((each) => each.id === id)
  if (!starter) throw new Error('STARTER_NOT_FOUND')
  return installPluginFromObject(starter, 'builtin')
}

/** Stores a plugin, and gives its commands and skills to the user. When that fails, all is as it was. */
export async function installPluginFromObject(raw: unknown, source: PluginSource): Promise<PluginInfo> {
  const manifest: PluginManifest = { ...validateManifest(raw), source, installedAt: Date.now() }
  return oneByOne(async () => {
    const { id } = manifest
    if (startsSomethingNew(manifest) && !(await isAgreed(manifest))) throw new Error('PLUGIN_DECLINED')
    const before = await readFile(pluginFile(id), 'utf8').catch(() => null)
    await writeManifest(id, manifest)
    try {
      await adoptBundledSkills(id)
      await syncPluginCommands()
    } catch (error) {
      await putBack(id, before)
      throw error
    }
    return toInfo(manifest)
  })
}

export async function uninstallPlugin(raw: unknown): Promise<true> {
  const id = assertPluginId(raw)
  return oneByOne<true>(async () => {
    // Before the sync, which may fail: what the plugin has brought must not outlive it.
    await rm(adoptedFolder(id), { recursive: true, force: true }).catch(() => {})
    await rm(pluginFolder(id), { recursive: true, force: true })
    await syncPluginCommands()
    return true
  })
}

/** The skills that a plugin has brought stay when it is disabled. */
export async function setPluginEnabled(raw: unknown, enabled: unknown): Promise<PluginInfo> {
  const id = assertPluginId(raw)
  return oneByOne(async () => {
    const before = readManifest(id)
    if (!before) throw new Error('PLUGIN_NOT_FOUND')
    const changed = { ...before, enabled: enabled === true }
    await writeManifest(id, changed)
    try {
      await syncPluginCommands()
    } catch (error) {
      await putBack(id, JSON.stringify(before, null, 2))
      throw new Error(`PLUGIN_SYNC_FAILED: ${messageOf(error)}`)
    }
    return toInfo(changed)
  })
}

/** Shows the plugin's folder in the system's file manager. */
export async function revealPlugin(raw: unknown): Promise<boolean> {
  const folder = pluginFolder(assertPluginId(raw))
  return existsSync(folder) && (await platform().openPath(folder)).ok
}

/** Each changes the store, the command files and their owners together. */
const oneByOne = <T>(work: () => Promise<T>): Promise<T> => inTurn(pluginsRoot(), work)

function parsed(text: string, fault: string): unknown {
  try {
    return JSON.parse(withoutMark(text))
  } catch {
    throw new Error(`PLUGIN_INVALID: ${fault}`)
  }
}

/** Whether the user has to be asked: not for what they have agreed to before. */
function startsSomethingNew({ id, mcpServers }: PluginManifest): boolean {
  const known = JSON.stringify(listOf(readManifest(id)?.mcpServers))
  return mcpServers.length > 0 && JSON.stringify(mcpServers) !== known
}

async function putBack(id: string, before: string | null): Promise<void> {
  try {
    if (before !== null) await writeAtomic(pluginFile(id), before)
    else {
      await rm(pluginFile(id), { force: true })
      // Only when nothing else is in it.
      await rmdir(pluginFolder(id)).catch(() => {})
    }
    await syncPluginCommands()
  } catch {
    // The failure that led here is the one to tell.
  }
}

const adoptedFolder = (id: string): string => join(globalSkillsRoot(), `plugin-${id}`)

/** Copies the skill that a plugin carries to those of the user. Answers with the number of its documents. */
async function adoptBundledSkills(id: string): Promise<number> {
  const from = join(pluginFolder(id), 'skills')
  return existsSync(from) ? copyTree(from, adoptedFolder(id), SKILLS_DEPTH) : 0
}

/** Links and whatever else is no file stay behind. */
async function copyTree(from: string, to: string, depth: number): Promise<number> {
  await mkdir(to, { recursive: true })
  if (depth === 0) return 0
  let documents = 0
  for (const entry of await readdir(from, { withFileTypes: true }).catch(() => [])) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)]
    if (entry.isDirectory()) documents += await copyTree(source, target, depth - 1)
    if (!entry.isFile()) continue
    await copyFile(source, target).catch((error) => {
      throw new Error(`PLUGIN_SKILLS_FAILED: ${entry.name} :: ${messageOf(error)}`)
    })
    if (entry.name === 'SKILL.md') documents++
  }
  return documents
}
