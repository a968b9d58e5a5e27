/** A skill as lists show it. */
export interface SkillEntry {
  /** The name of its folder. */
  slug: string
  name: string
  description: string
  /** Of its `SKILL.md`. */
  path: string
  scope: 'builtin' | 'global' | 'workspace'
}
