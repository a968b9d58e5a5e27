import type { OwnSkillScope, SkillEntry } from '../../../../shared/learned/skills.ts'
import { isolated } from '../../../i18n/translator.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { inLanguage } from '../../../store/tell.ts'
import { copyName, isSameName, type SkillDraft, skillsIn } from './rules.ts'

/** Every skill of one library, those too that a nearer one of the same name hides in the list. */
async function libraryOf(workspace: string, scope: OwnSkillScope): Promise<SkillEntry[]> {
  const skills = skillsIn(await ask('skillsManagerList', scope === 'global' ? '' : workspace)) ?? []
  return skills.filter((skill) => skill.scope === scope)
}

/**
 * Writes a skill and gives back its slug; null when it would take the place of another that the user wants to keep.
 * @param own the skill that is being edited, which it may replace
 */
export async function writeSkill(
  workspace: string,
  { name, description, body }: SkillDraft,
  scope: OwnSkillScope,
  own?: string,
): Promise<string | null> {
  const draft = { name: name.trim(), description: description.trim(), body }
  const others = (await libraryOf(workspace, scope)).filter(({ slug }) => slug !== own)
  const other = others.find((skill) => isSameName(skill.name, draft.name))
  const question = other && {
    en: `“${other.name}” exists. Replace it?`,
    ar: `«${isolated(other.name)}» موجودة. هل تستبدلها؟`,
  }
  if (question && !confirmed(inLanguage(useAppStore.getState, question))) return null
  return ask('skillsSave', workspace, draft, scope)
}

/** Copies name, description and text into the same library. Null when there is nothing to copy. */
export async function duplicateSkill(
  workspace: string,
  slug: string,
  scope: OwnSkillScope,
): Promise<string | null> {
  const skill = await ask('skillsRead', workspace, slug).catch(() => null)
  if (!skill) return null
  const taken = (await libraryOf(workspace, scope)).map(({ name }) => name)
  const { name, description, body } = skill
  return ask('skillsSave', workspace, { name: copyName(name, taken), description, body }, scope)
}
