import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { isTyped } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { logLine } from '../../../services/log/log.ts'
import { maySkillsBeUsed } from '../../memory/consent.ts'
import { skillsIndexLine } from '../../skills/advisory.ts'
import { originalTaskText } from '../context/originalTask.ts'
import type { Run } from './run.ts'

/** A skill as the system prompt lists it. */
export interface PromptSkill {
  name: string
  /** With what the skill is worth, and the call that loads it. */
  description: string
}

const LONGEST_WAIT_MS = 1000
const MAX_TASK_CHARS = 4000

/**
 * Looks for the skills that fit what the user asks for. The answer hands over what was found: it is asked for when
 * everything else is ready, and no run waits longer than a second for a hint.
 */
export function findSkills(run: Run): () => Promise<PromptSkill[]> {
  const found = fittingSkills(run).catch((error) => {
    logLine('warn', 'agent', `The run goes on without skills: ${messageOf(error)}`)
    return []
  })
  return () => Promise.race([found, sleep(LONGEST_WAIT_MS, [], { ref: false })])
}

/** None while a folder's own skills wait for consent. */
async function fittingSkills({ params, workspace }: Run): Promise<PromptSkill[]> {
  if (!(await maySkillsBeUsed(workspace))) return []
  const index = await skillsIndexLine(workspace, skillsTaskText(params.messages))
  return index.split('\n').filter(Boolean).map(entryOf)
}

/** The newest request of the user that is no command. */
export function skillsTaskText(rows: readonly ChatMessage[]): string {
  const newest = rows.findLast((row) => isTyped(row) && /^\s*[^\s[/]/.test(row.content))
  return newest?.content.trim().slice(0, MAX_TASK_CHARS) ?? originalTaskText(rows)
}

/** The slug reaches the model in the call that loads the skill, so the name goes without it. */
function entryOf(line: string): PromptSkill {
  const text = line.replace(/^-\s*/, '')
  const [, name = text, description = ''] = /^(.+?)\s+\([^)]*\)\s+—\s+(.*)$/.exec(text) ?? []
  return { name, description }
}
