import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../../services/files/atomicWrite.ts'
import { jsonText } from '../../services/files/jsonStore.ts'
import { oneLine, PLUGIN_ID, PROMPT_NAME } from './manifest.ts'
import { listOf, pluginsRoot, readAllManifests } from './store.ts'

/** A prompt of an enabled plugin as a command file. */
interface Command {
  name: string
  /** The id of its plugin. */
  owner: string
  content: string
}

export interface CommandSync {
  /** How many prompts can be typed by their own name. */
  commands: number
  /** The names that belong to somebody else. */
  conflicts: string[]
}

const FULL_NAME = /^plugin__[a-z0-9-_.]+__[a-z0-9_-]+\.md$/

const commandsFolder = () => join(platform().paths.dotFolder(), 'commands')
const ownersFile = () => join(pluginsRoot(), '.command-owners.json')
const fileOf = ({ name }: Command) => `${name}.md`
const fullNameOf = ({ owner, name }: Command) => `plugin__${owner}__${name}.md`

/**
 * Makes the user's command files match the enabled plugins. A file that no plugin has written is the user's own, and
 * is never touched. Of two plugins with the same command the first by id has it.
 */
export async function syncPluginCommands(): Promise<CommandSync> {
  const all = commandsOfPlugins()
  const conflicts: string[] = []
  const wanted = new Map<string, Command>()
  for (const command of all) {
    if (wanted.has(fileOf(command))) conflicts.push(command.name)
    else wanted.set(fileOf(command), command)
  }

  const folder = commandsFolder()
  await mkdir(folder, { recursive: true })
  const owners = await loadCommandOwners()
  let commands = 0
  try {
    for (const [file, owner] of owners) {
      if (wanted.get(file)?.owner === owner) continue
      await rm(join(folder, file), { force: true })
      owners.delete(file)
    }
    // Where "Ship.md" and "ship.md" are one file, the user's must not be written over either.
    const there = new Set((await readdir(folder)).map((file) => file.toLowerCase()))
    for (const [file, { name, owner, content }] of wanted) {
      if (!owners.has(file) && there.has(file)) {
        conflicts.push(name)
        continue
      }
      await writeCommand(join(folder, file), file, content)
      owners.set(file, owner)
      commands++
    }
  } finally {
    // Also after a failure: a file without its owner would count as the user's for good.
    await writeAtomic(ownersFile(), jsonText({ v: 1, owners: Object.fromEntries(owners) }))
  }
  await writeFullNames(folder, all)
  return { commands, conflicts }
}

/** Which plugin has written which command file. */
async function loadCommandOwners(): Promise<Map<string, string>> {
  const ledger = parseRecord(await readFile(ownersFile(), 'utf8').catch(() => ''))
  if (ledger?.v !== 1 || !isRecord(ledger.owners)) return new Map()
  return new Map(
    Object.entries(ledger.owners).filter(
      (entry): entry is [string, string] =>
        /^[a-z0-9][a-z0-9_-]*\.md$/.test(entry[0]) &&
        typeof entry[1] === 'string' &&
        PLUGIN_ID.test(entry[1]),
    ),
  )
}

function commandsOfPlugins(): Command[] {
  return readAllManifests()
    .filter(({ enabled }) => enabled === true)
    .flatMap(({ id, prompts }) =>
      listOf(prompts).flatMap((entry) => {
        if (!isRecord(entry)) return []
        const { name, prompt, description } = entry
        if (typeof name !== 'string' || !PROMPT_NAME.test(name) || typeof prompt !== 'string') return []
        const title = oneLine(typeof description === 'string' && description ? description : name)
        return { name, owner: id, content: `# ${title.slice(0, 100)}\n\n${prompt}\n` }
      }),
    )
}

async function writeCommand(path: string, file: string, content: string): Promise<void> {
  try {
    await writeAtomic(path, content)
  } catch (error) {
    throw new Error(`PLUGIN_COMMAND_WRITE_FAILED: ${file} :: ${messageOf(error)}`)
  }
}

/** Each command has a second name that nobody else can have. What goes wrong with these is no matter. */
async function writeFullNames(folder: string, commands: readonly Command[]): Promise<void> {
  const wanted = new Set(commands.map(fullNameOf))
  for (const command of commands)
    await writeFile(join(folder, fullNameOf(command)), command.content).catch(() => {})
  for (const file of await readdir(folder).catch(() => []))
    if (FULL_NAME.test(file) && !wanted.has(file))
      await rm(join(folder, file), { force: true }).catch(() => {})
}
