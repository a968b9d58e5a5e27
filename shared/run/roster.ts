/** A specialist to whom the main agent can delegate work. */
export interface AgentRole {
  id: string
  name: string
  group: 'build' | 'research' | 'quality' | 'ops'
  initials: string
  /** Where the whole name is too long. */
  shortName?: string
}

/** The order shows in prompts. */
export const AGENTS = [
  {
    id: 'data',
    name: 'Data & Schema Specialist',
    group: 'build',
    initials: 'DA',
    shortName: 'Data & Schema',
  },
  { id: 'debugger', name: 'Debugger', group: 'quality', initials: 'DB' },
  { id: 'perf', name: 'Performance Engineer', group: 'quality', initials: 'PF', shortName: 'Performance' },
  { id: 'explore', name: 'Codebase Explorer', group: 'research', initials: 'EX' },
  { id: 'web-research', name: 'Web Researcher', group: 'research', initials: 'WR' },
  { id: 'spec', name: 'Spec Writer', group: 'research', initials: 'SP' },
  { id: 'architect', name: 'Architect', group: 'build', initials: 'AR' },
  { id: 'implement', name: 'Implementer', group: 'build', initials: 'IM' },
  { id: 'devops', name: 'DevOps Engineer', group: 'ops', initials: 'DO', shortName: 'DevOps' },
  { id: 'docs', name: 'Docs Writer', group: 'ops', initials: 'DC' },
  { id: 'test', name: 'Test Engineer', group: 'quality', initials: 'TE' },
  { id: 'review', name: 'Code Reviewer', group: 'quality', initials: 'RV' },
  {
    id: 'refactor',
    name: 'Refactoring Specialist',
    group: 'quality',
    initials: 'RF',
    shortName: 'Refactoring',
  },
  { id: 'security', name: 'Security Auditor', group: 'quality', initials: 'SE' },
  { id: 'skill-writer', name: 'Skill Writer', group: 'ops', initials: 'SK' },
  { id: 'general', name: 'General Agent', group: 'build', initials: 'GA' },
] as const satisfies readonly AgentRole[]

export type AgentId = (typeof AGENTS)[number]['id']

/** Every role in one line, for the description of the `task` tool. */
export function rosterLine(): string {
  return AGENTS.map(({ id, name }) => `${id} (${name})`).join(', ')
}
