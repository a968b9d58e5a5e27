/*
 * Emits a suggestion to make a skill once the user model holds a mature workflow, unless a listed
 * skill already has its slug. It creates no skill itself.
 */
import { emitDNAEvent, loadDNA } from '../../../memory/userModel/store.ts'
import { matureWorkflow } from '../../../memory/userModel/suggestions.ts'
import { slugifySkillName } from '../../../skills/document.ts'
import { listSkills } from '../../../skills/scopes.ts'
import type { Run } from '../../run/run.ts'

/** Proposes a skill for what the user does again and again. */
export async function suggestSkill({ workspace }: Run): Promise<void> {
  const workflow = matureWorkflow(await loadDNA(workspace))
  if (!workflow) return
  const { id: patternId, text } = workflow
  const slug = slugifySkillName(text.slice(0, 40))
  // The slug comes from the first 40 characters, so texts alike that far count as one skill.
  const isThere = (await listSkills(workspace)).some((skill) => skill.slug === slug)
  if (!isThere) emitDNAEvent('suggestion', { kind: 'skill', patternId, text })
}
