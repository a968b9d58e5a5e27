import type { SlashCommand } from '../../../../shared/bridge/agent.ts'
import { bridgeCall } from '../../../store/bridge.ts'

const FRESH_MS = 30_000
/** Any other name could not be typed as one word. */
const NAME = /^[a-z0-9][a-z0-9_-]*$/

let last: { workspace: string; at: number; commands: Promise<SlashCommand[]> } | null = null

/** The commands that the user has written as files, for this folder and for all. */
export function customCommands(workspace: string, now = Date.now()): Promise<SlashCommand[]> {
  if (last?.workspace !== workspace || now - last.at >= FRESH_MS)
    last = { workspace, at: now, commands: fetchCommands(workspace) }
  return last.commands
}

async function fetchCommands(workspace: string): Promise<SlashCommand[]> {
  const found = await bridgeCall('slashCommands', workspace)
  return Array.isArray(found) ? found.filter(({ name }) => NAME.test(name)) : []
}
