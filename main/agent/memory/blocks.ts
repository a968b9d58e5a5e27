import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { renderDNAPrompt } from '../../../shared/learned/promptPatterns.ts'
import { dropOldest } from '../../services/dropOldest.ts'
import { logLine } from '../../services/log/log.ts'
import { getSettings } from '../../services/settings/store.ts'
import { renderPlaybookPrompt } from './playbook/prompt.ts'
import { loadPlaybook } from './playbook/store.ts'
import { toldSoFar } from './told.ts'
import { indexOf, stampOf } from './trackedNote.ts'
import { loadDNA } from './userModel/store.ts'

/** What a request says of earlier work. Each is empty while there is nothing to tell. */
export interface MemoryBlocks {
  /** Of the user. */
  dna: string
  /** Of the folder: its lessons, the snapshot of its work and the facts that were told. */
  playbook: string
  /** What people have written down for the agent. */
  memory: string
}

const MAX_MEMORY_CHARS = 6000

/** One that fails is left out: they are hints, and a run goes on without. */
export async function memoryBlocks(
  workspace: string,
  memory: string,
  { withUserModel }: { withUserModel: boolean },
): Promise<MemoryBlocks> {
  const [dna, playbook] = await Promise.all([
    withUserModel ? orNothing('user model', async () => renderDNAPrompt(await loadDNA(workspace))) : '',
    orNothing('playbook', () => playbookBlock(workspace, withUserModel)),
  ])
  if (!memory.trim() || !/cumulative session memory/i.test(playbook)) return { dna, playbook, memory }
  // A prompt with the snapshot leaves the memory out. What people wrote must not give way to what was guessed.
  const written = `# Project memory (MEMORY.md)\n${memory.slice(0, MAX_MEMORY_CHARS)}`
  return { dna, playbook: `${playbook}\n\n${written}`, memory: '' }
}

const NOTES = ['playbook.json', 'PLAYBOOK.md', 'memory-snapshot.json', 'continuity.json', 'skills-trusted']
const blocks = new Map<string, { stamp: string; text: string }>()

/** Full notes hold thousands of facts. They are read again only when one has changed, or what may be shown of them. */
async function playbookBlock(workspace: string, includeUser: boolean): Promise<string> {
  const files = [...NOTES.map((name) => join(workspace, '.varova', name)), indexOf(workspace)]
  const stamp = [...files.map(stampOf), getSettings().trustWorkspaceSkills, toldSoFar(), includeUser].join(
    ' ',
  )
  const known = blocks.get(workspace)
  if (known?.stamp === stamp) return known.text
  const text = await renderPlaybookPrompt(await loadPlaybook(workspace), { includeUser })
  blocks.set(workspace, { stamp, text })
  dropOldest(blocks, 20)
  return text
}

async function orNothing(name: string, make: () => Promise<string>): Promise<string> {
  try {
    return await make()
  } catch (error) {
    logLine('warn', 'memory', `A request goes without the ${name}: ${messageOf(error)}`)
    return ''
  }
}
