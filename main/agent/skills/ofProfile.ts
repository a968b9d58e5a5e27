import { isRecord } from '../../../shared/base/isRecord.ts'
import type { OwnSkillScope } from '../../../shared/learned/skills.ts'
import { maySkillsBeUsed } from '../memory/consent.ts'
import { skillGateQuarantine } from './gate.ts'
import { freeSlug, saveSkill } from './library.ts'
import { scanSkillFile } from './scan.ts'
import { listSkills, loadWholeSkill } from './scopes.ts'

/** A skill as a profile carries it. */
export interface ProfileSkill {
  slug: string
  name: string
  description: string
  body: string
  scope: OwnSkillScope
}

/** All but those that come with the program anyway, and those of a folder that the user does not trust. */
export async function skillsForProfile(workspace: string): Promise<ProfileSkill[]> {
  const skills: ProfileSkill[] = []
  const library = (await maySkillsBeUsed(workspace)) ? workspace : ''
  for (const { slug, scope } of await listSkills(library)) {
    const skill = scope === 'builtin' ? null : await loadWholeSkill(library, slug)
    if (!skill || scope === 'builtin') continue
    const { name, description, body } = skill
    skills.push({ slug, name, description, body, scope })
  }
  return skills
}

/** Writes a skill out of a profile, in place of one of the same name. What is none fails. */
export async function restoreSkill(workspace: string, raw: unknown): Promise<void> {
  if (!isRecord(raw) || typeof raw.name !== 'string' || typeof raw.body !== 'string')
    throw new Error('It is no skill.')
  const { body } = raw
  const scope = raw.scope === 'global' ? 'global' : 'workspace'
  const name = raw.name.trim().slice(0, 80) || 'skill'
  const description = typeof raw.description === 'string' ? raw.description : ''
  // A profile is a file, and files are passed around.
  const findings = scanSkillFile(name, [name, description, body].join('\n'))
  if (findings.length > 0) skillGateQuarantine(freeSlug(workspace, scope, name), findings)
  await saveSkill(workspace, { name, description, body }, scope)
}
