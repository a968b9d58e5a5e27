/*
 * Declares the typed calls for reading, writing, importing and installing skills. Nearly all take
 * the workspace first, and a single skill is then addressed by its slug. The exception is
 * `rivalsSkills`, which lists sources without a workspace; importing from one names its root, the
 * target workspace and a scope.
 */
import type { RivalImportResult, RivalSkillSource } from '../learned/rivals.ts'
import type {
  OwnSkillScope,
  SkillCatalogueEntry,
  SkillDocument,
  SkillEntry,
  SkillOpResult,
  SkillScope,
} from '../learned/skills.ts'
import { type Reply, request } from './member.ts'

/**
 * Saving and the rival import demand a scope, while deleting, importing a folder and forking a
 * builtin let it be left out. `skillsReadFile` takes the separate `SkillScope` type. Null is a
 * regular answer of `skillsRead`, `skillsImportDir` and `skillsForkBuiltin`, so callers must check
 * for it before they use the result.
 */
export const SKILLS = {
  skillsManagerList: request<(workspace: string) => SkillEntry[]>('plm:skills:list'),
  skillsRead: request<(workspace: string, slug: string) => SkillDocument | null>('plm:skills:read'),
  skillsSave:
    request<(workspace: string, skill: SkillDraft, scope: OwnSkillScope) => string>('plm:skills:save'),
  skillsDelete:
    request<(workspace: string, slug: string, scope?: OwnSkillScope) => boolean>('plm:skills:delete'),
  skillsImportDir:
    request<(workspace: string, folder: string, scope?: OwnSkillScope) => string | null>(
      'plm:skills:importDir',
    ),
  skillsForkBuiltin:
    request<(workspace: string, slug: string, scope?: OwnSkillScope) => string | null>(
      'plm:skills:forkBuiltin',
    ),
  skillsRoots: request<(workspace: string) => { global: string; workspace: string }>('plm:skills:roots'),
  skillsReadFile:
    request<(workspace: string, slug: string, path: string, scope?: SkillScope) => string>(
      'plm:skills:readFile',
    ),
  skillsMarketplaceList: request<(workspace: string) => SkillCatalogueEntry[]>('plm:skills:marketplace:list'),
  skillsMarketplaceInstall: request<(workspace: string, slug: string) => SkillOpResult>(
    'plm:skills:marketplace:install',
  ),
  skillsMarketplaceRemove: request<(workspace: string, slug: string) => SkillOpResult>(
    'plm:skills:marketplace:remove',
  ),
  skillsTrust: request<(workspace: string) => Reply>('plm:skills:trust'),
  rivalsSkills: request<() => RivalSkillSource[]>('plm:rivals:skills'),
  rivalsSkillsImport:
    request<(workspace: string, sourceRoot: string, scope: OwnSkillScope) => RivalImportResult>(
      'plm:rivals:skills-import',
    ),
}

/** What the user writes of a skill. Its folder gets its name from the skill's. */
export interface SkillDraft {
  name: string
  description?: string
  body: string
}
