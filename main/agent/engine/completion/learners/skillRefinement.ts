/*
 * Turns a run that went badly into one added lesson for each workspace skill it used. It stops
 * early when outside words are in the conversation or the transcript tail is empty, then picks the
 * slugs that this session has not handled yet and works on them side by side. For each slug a
 * subagent without tools reads the tail and answers in JSON, and the lesson in it is appended to
 * the skill. The per-session set of slugs is the state shared between calls.
 */
import { trimmedText } from '../../../../../shared/base/text.ts'
import { perSession } from '../../../../services/perSession.ts'
import { maySkillsBeUsed } from '../../../memory/consent.ts'
import { emitDNAEvent } from '../../../memory/userModel/store.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import { skillVersion } from '../../../skills/library.ts'
import { appendSkillRefinement } from '../../../skills/refine.ts'
import { loadSkill, scopeOf } from '../../../skills/scopes.ts'
import type { Run } from '../../run/run.ts'
import { runSubagent } from '../../subagents/inline.ts'
import { recordIn } from './call.ts'
import { holdsOutsideWords } from './rows.ts'
import { transcriptTailForSkill } from './tail.ts'

/** A skill learns once from a conversation. */
const refined = perSession<Set<string>>()

/** After a run that went badly each skill that it used gets a line on what to do better. */
export async function refineSkills(run: Run, conversation: readonly ProviderMessage[]): Promise<void> {
  const { evidence, params } = run
  if (holdsOutsideWords(run, conversation)) return
  const tail = transcriptTailForSkill(run, conversation)
  if (!tail) return
  const done = refined.get(params.sessionId) ?? new Set()
  refined.set(params.sessionId, done)
  const open = [...evidence.skillsUsed].filter((slug) => !done.has(slug))
  // Marked before the first await, so a second call in the same session can't pick a slug whose
  // subagent is still at work. The mark stays when the refinement fails or yields nothing.
  for (const slug of open) done.add(slug)
  await Promise.all(open.map((slug) => refine(run, slug, tail)))
}

async function refine(run: Run, slug: string, tail: string): Promise<void> {
  const { workspace } = run
  const skill = await loadSkill(workspace, slug, await maySkillsBeUsed(workspace))
  // A shipped skill can't be changed, and the folder's own of that name is another one until the user trusts it.
  if (!skill || skill.scope === 'builtin' || skill.scope !== scopeOf(workspace, slug)) return
  const { name } = skill
  const answer = await runSubagent(run, {
    agentId: 'skill-writer',
    description: `Refine the "${name}" skill from this session`,
    prompt: `${question(run, name, slug)}\n\n--- SESSION TRANSCRIPT ---\n${tail}`,
    withoutTools: true,
  })
  // An answer without a readable record leaves both undefined, as does the `{}` that the prompt
  // allows when there is nothing to learn.
  const { topic, refinement } = recordIn(answer) ?? {}
  const lesson = trimmedText(refinement).slice(0, 2_000)
  const version = await appendSkillRefinement(workspace, slug, trimmedText(topic), lesson)
  // The event goes out just for a version above zero.
  if (version > 0) emitDNAEvent('refined', { slug, name, version })
}

function question({ workspace, flags }: Run, name: string, slug: string): string {
  // There are two wordings only: without `verifyFailed` the model is told of a denial or
  // correction.
  const reason = flags.verifyFailed
    ? 'project verification FAILED during the run'
    : 'the user denied/corrected agent actions during the run'
  return `The workspace skill "${name}" (slug: ${slug}, version ${skillVersion(workspace, slug)}) was used in a session where ${reason}. From the session transcript below, distill ONE refinement that makes this skill better next time: what failed or was corrected, and what to do differently.

Output ONLY a JSON object (no code fences): {"topic": "3-8 word label for what went wrong", "refinement": "1-3 concrete sentences of what to do differently next time"}. If nothing generalizable went wrong, output {}.`
}
