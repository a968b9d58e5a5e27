/** A skill as lists show it. */
export interface SkillEntry {
  /** The name of its folder. */
  slug: string
  name: string
  description: string
  /** Of its `SKILL.md`. */
  path: string
  scope: SkillScope
}

/** Whose skill it is. What ships with the program can only be copied. */
export type SkillScope = 'builtin' | OwnSkillScope
export type OwnSkillScope = 'global' | 'workspace'

/** A skill with all of its text, and the paths of the files beside it. */
export interface SkillDocument extends SkillEntry {
  body: string
  meta: SkillMeta
  files: string[]
}

/** What the program notes of a skill in its document. */
export interface SkillMeta {
  uses?: number
  /** Milliseconds since the epoch. */
  lastUsed?: number
  /** 1 when there is none. */
  version?: number
  score?: number
}

/** A shipped skill as the page offers it. */
export interface SkillCatalogueEntry {
  slug: string
  name: string
  description: string
  category: string
  installed: boolean
}

/** `output` is for the user. */
export interface SkillOpResult {
  ok: boolean
  output: string
}
