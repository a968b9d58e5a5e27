import { type Reply, request } from './member.ts'

export const SKILLS = {
  skillsManagerList: request<(workspace: string) => unknown>('plm:skills:list'),
  skillsRead: request<(workspace: string, slug: string) => unknown>('plm:skills:read'),
  skillsSave: request<(workspace: string, skill: unknown, scope: SkillScope) => string>('plm:skills:save'),
  skillsDelete:
    request<(workspace: string, slug: string, scope?: SkillScope) => boolean>('plm:skills:delete'),
  skillsImportDir:
    request<(workspace: string, folder: string, scope?: SkillScope) => string | null>('plm:skills:importDir'),
  skillsForkBuiltin:
    request<(workspace: string, slug: string, scope?: SkillScope) => string | null>('plm:skills:forkBuiltin'),
  skillsRoots: request<(workspace: string) => { global: string; workspace: string }>('plm:skills:roots'),
  skillsReadFile:
    request<(workspace: string, slug: string, path: string, scope?: SkillScope) => string>(
      'plm:skills:readFile',
    ),
  skillsMarketplaceList: request<(workspace: string) => unknown>('plm:skills:marketplace:list'),
  skillsMarketplaceInstall: request<(workspace: string, slug: string) => { ok: boolean; output: string }>(
    'plm:skills:marketplace:install',
  ),
  skillsMarketplaceRemove: request<(workspace: string, slug: string) => { ok: boolean; output: string }>(
    'plm:skills:marketplace:remove',
  ),
  skillsTrust: request<(workspace: string) => Reply>('plm:skills:trust'),
  rivalsSkills: request<() => unknown>('plm:rivals:skills'),
  rivalsSkillsImport:
    request<(workspace: string, sourceRoot: string, scope: SkillScope) => unknown>(
      'plm:rivals:skills-import',
    ),
}

export type SkillScope = 'workspace' | 'global'
