import { isTyped } from '../../../../shared/run/rows.ts'
import { withoutLearned } from '../../../services/learnedSection.ts'
import { perSession } from '../../../services/perSession.ts'
import { promptsForModel } from '../../../services/prompts.ts'
import { type MemoryBlocks, memoryBlocks } from '../../memory/blocks.ts'
import { toldSoFar } from '../../memory/told.ts'
import { memoryText } from './memoryText.ts'
import type { Run } from './run.ts'
import { findSkills, type PromptSkill } from './skills.ts'

/** What a request says that may be another after each run: all that was learned, and all that fits the message. */
export interface LearnedTexts extends MemoryBlocks {
  skills: readonly PromptSkill[]
  savedPrompts: readonly { name: string; text: string }[]
}

/**
 * These texts stand before the conversation. When one of them changes, the provider reads all that follows anew, at up
 * to ten times the price. From this size on, in characters, a conversation therefore keeps them.
 */
const LONG = 20_000

const kept = perSession<{ texts: LearnedTexts; basis: string }>()

/** Looks for them while other things are made ready. The answer hands them over. */
export function findLearnedTexts(run: Run): () => Promise<LearnedTexts> {
  const { params, settings, workspace } = run
  const { sessionId, messages } = params
  const basis = basisOf(run)
  const before = kept.get(sessionId)
  const size = messages.reduce((sum, { content }) => sum + content.length, 0)
  const lasting = size > LONG && before?.basis === basis ? before.texts : null
  const blocks =
    lasting ??
    memoryBlocks(workspace, memoryText(params.memory, workspace), {
      withUserModel: settings.dnaEnabled !== false,
    })
  const findings = findSkills(run)
  return async () => {
    const { dna, playbook, memory } = await blocks
    const skills = await findings()
    const savedPrompts = promptsForModel(messages.findLast(isTyped)?.content ?? params.task ?? '')
    // What fits the new message joins at the end, and nothing leaves.
    const texts = {
      dna,
      playbook,
      memory,
      skills: joined(lasting?.skills, skills),
      savedPrompts: joined(lasting?.savedPrompts, savedPrompts),
    }
    kept.set(sessionId, { texts, basis })
    return texts
  }
}

/** For a conversation that was folded: it is read anew in any case. */
export const renewLearnedTexts = (sessionId: string): boolean => kept.delete(sessionId)

/** All that somebody has said or set on purpose. What runs write into the memory file by themselves is no part of it. */
function basisOf({ params, settings, workspace }: Run): string {
  const { dnaEnabled, trustWorkspaceSkills } = settings
  const written = memoryText(params.memory, workspace, withoutLearned)
  return JSON.stringify([toldSoFar(), workspace, dnaEnabled, trustWorkspaceSkills, written])
}

function joined<T extends { name: string }>(before: readonly T[] | undefined = [], fresh: readonly T[]): T[] {
  const names = new Set(before.map(({ name }) => name))
  return [...before, ...fresh.filter(({ name }) => !names.has(name))]
}
