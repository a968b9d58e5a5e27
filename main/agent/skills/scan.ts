import { objectionsTo } from '../memory/learnable.ts'
import { OVERRIDE_PATTERNS } from '../memory/overrides.ts'

/** What speaks against the user in a skill's document: the label of each finding, with the skill's name. */
export const scanSkillFile = (name: string, text: string): string[] => [
  ...objectionsTo(text).map(({ label }) => `${name}: ${label}`),
  ...OVERRIDE_PATTERNS.flatMap((pattern) => {
    const found = pattern.exec(text)?.[0].replace(/\s+/g, ' ')
    return found ? [`${name}: Speaks over the user ("${found}")`] : []
  }),
]
