import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { SkillEntry, SkillScope } from '../../../../shared/learned/skills.ts'

/** The sections of the list in their order, which is also their number. */
export const SKILL_SCOPES: readonly SkillScope[] = ['workspace', 'global', 'builtin']

export const NAME_LENGTH = 80
export const DESCRIPTION_LENGTH = 200

/** Under which the page keeps what is typed. */
export const EDITOR = 'skill'

export interface SkillDraft {
  name: string
  description: string
  body: string
}

export const NEW_SKILL: SkillDraft = { name: '', description: '', body: '' }

/** What can be listed of an answer. Null when it is no list. */
export function skillsIn(answer: unknown): SkillEntry[] | null {
  if (!Array.isArray(answer)) return null
  const skills = answer.filter((skill): skill is SkillEntry => isRecord(skill) && Boolean(skill.slug))
  return skills.map((skill) => ({ ...skill, scope: skill.scope ?? 'workspace' }))
}

/** The skills that a search leaves, section by section, each sorted by name. */
export function listedSkills(skills: readonly SkillEntry[], search: string): SkillEntry[] {
  const query = search.trim().toLowerCase()
  const place = ({ scope }: SkillEntry) => SKILL_SCOPES.indexOf(scope)
  return skills
    .filter(({ name, description, slug }) =>
      [name.toLowerCase(), description.toLowerCase(), slug].some((text) => text.includes(query)),
    )
    .sort((one, other) => place(one) - place(other) || one.name.localeCompare(other.name))
}

export const isWhole = ({ name, body }: SkillDraft): boolean =>
  name.trim().length >= 2 && body.trim().length >= 10

/** Skills whose names differ in marks and capitals alone share a folder. */
export const isSameName = (one: string, other: string): boolean => lettersOf(one) === lettersOf(other)

const lettersOf = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()

/** "Deploy (copy)", or "Deploy (copy 2)" when that is taken. */
export function copyName(name: string, taken: readonly string[]): string {
  for (let count = 1; ; count++) {
    const mark = count === 1 ? ' (copy)' : ` (copy ${count})`
    const candidate = name.slice(0, NAME_LENGTH - mark.length).trimEnd() + mark
    if (!taken.some((other) => isSameName(candidate, other))) return candidate
  }
}
