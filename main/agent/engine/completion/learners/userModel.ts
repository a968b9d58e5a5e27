/*
 * Updates the lasting model of how the user works from the end of a conversation. The tail goes to
 * a learner model, its JSON answer is read as a record and merged, and the run's sink hears of it
 * when the merge reports a change.
 */
import { mergeExtractionInto } from '../../../memory/userModel/learn.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import type { Run } from '../../run/run.ts'
import { askLearner, recordIn } from './call.ts'
import { holdsOutsideWords } from './rows.ts'
import { transcriptTail } from './tail.ts'

const SYSTEM =
  'You maintain the Varova DNA user model — durable facts about HOW THIS USER works, not about the task. From the transcript tail extract: role/expertise/languages, style preferences (naming, formatting, verbosity, tooling), repeated workflows or commands, and corrections of the assistant\'s behavior. NEVER invent dislikes or negative preferences: omit the dislikes array ENTIRELY unless the user EXPLICITLY said they dislike something, in their own words, in this transcript. Return ONLY JSON (no code fences): {"profile_additions":{"expertise":[],"languages":[],"likes":[],"styleNotes":[]},"patterns_additions":[{"kind":"command|workflow|style|correction","text":"one sentence"}]} — ONLY durable, reusable facts, never one-off task details. Return {} (empty JSON) if nothing new.'
const QUESTION = 'Extract durable facts about HOW THIS USER works (JSON only, {} if nothing new):'
const PAUSES = [200, 400]

/** How the user works, for every later run in any folder. */
export async function learnUserModel(run: Run, conversation: readonly ProviderMessage[]): Promise<void> {
  // Outside words don't stop the learning here, as they do for skills. They narrow the tail to
  // what the user typed, so tool results and assistant text can't pass for facts about the user.
  const rows = holdsOutsideWords(run, conversation) ? 'typed' : 'all'
  // Takes the last ten messages, oldest first, and stops after the one that brings the text past
  // 6,000 characters.
  const tail = transcriptTail(run, conversation, { messages: 10, chars: 6_000, resultChars: 200, rows })
  if (!tail) return
  const facts = recordIn(await askLearner(run, { system: SYSTEM, tail, question: QUESTION }, PAUSES))
  if (facts && mergeExtractionInto(facts)) run.sink.emit({ type: 'dna_updated', reason: 'extraction' })
}
