/*
 * Turns the end of a conversation into at most three facts in the workspace's memory file. The
 * tail goes to the model with one question, the answer is read as a list, and what passes
 * learnable is merged in one update.
 */
import { listEntries, mergeLearnedSection } from '../../../../services/learnedSection.ts'
import { updateMemory } from '../../../../services/workspaceMemory.ts'
import { learnable } from '../../../memory/learnable.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import type { Run } from '../../run/run.ts'
import { askLearner } from './call.ts'
import { holdsOutsideWords } from './rows.ts'
import { transcriptTail } from './tail.ts'

const SYSTEM =
  'You extract durable engineering facts for a project memory file. From the transcript tail, output ONLY 0-3 bullet lines (each starting with "- "), each one concise durable fact about the project: build/test commands, conventions, architecture decisions, gotchas. No headers, no preamble, no transient details. Output nothing at all if there is nothing worth remembering.'
const QUESTION = 'Durable facts worth remembering:'
const MAX_FACTS = 3

/** Writes down what a later run in this workspace would want to know. */
export async function learnMemoryFacts(run: Run, conversation: readonly ProviderMessage[]): Promise<void> {
  // Where an outsider may have written something, tool results stay out, or their text could
  // become a fact for later runs.
  const rows = holdsOutsideWords(run, conversation) ? 'said' : 'all'
  const tail = transcriptTail(run, conversation, { messages: 6, chars: 4_000, resultChars: 200, rows })
  if (!tail) return
  const answer = await askLearner(run, { system: SYSTEM, tail, question: QUESTION })
  // The cut comes before the check: if the second of four facts is refused, two remain, and the
  // fourth doesn't move up.
  const facts = listEntries(answer.split('\n'))
    .slice(0, MAX_FACTS)
    .flatMap((fact) => learnable(fact) ?? [])
  if (facts.length > 0) await updateMemory(run.workspace, (memory) => mergeLearnedSection(memory, facts))
}
