/*
 * Lets the page list, read, write, import and delete skills, use the marketplace and trust a
 * folder. Page values are narrowed before they reach the library: texts by textOf, a skill by
 * draftOf, a scope by ownScope or anyScope. The choice between those two matters: ownScope is for
 * calls that create a skill and always yields a scope that can be written, while anyScope also
 * lets 'builtin' through and may yield none.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AGENT } from '../../../shared/bridge/agent.ts'
import type { SKILLS } from '../../../shared/bridge/skills.ts'
import type { OwnSkillScope, SkillDocument, SkillScope } from '../../../shared/learned/skills.ts'
import { trustFolder } from '../../agent/memory/consent.ts'
import {
  installMarketplaceSkill,
  listMarketplaceSkills,
  removeInstalledSkill,
} from '../../agent/skills/catalogue.ts'
import {
  deleteSkill,
  forkBuiltinSkill,
  importSkillDir,
  readSkillFile,
  saveSkill,
  skillFiles,
} from '../../agent/skills/library.ts'
import { globalSkillsRoot, listSkills, loadWholeSkill, skillsRoot } from '../../agent/skills/scopes.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** The skill library, for the page. */
export const skills: Forwards<typeof SKILLS & Pick<typeof AGENT, 'skillsList' | 'skillDelete'>> = {
  skillsList: (workspace) => listSkills(textOf(workspace)),
  // Takes no scope, so deleteSkill picks it by itself, and wraps the result in the record that
  // this member promises. skillsDelete passes a scope on and returns the result as it is.
  skillDelete: async (workspace, slug) => ({ ok: await deleteSkill(textOf(workspace), textOf(slug)) }),
  skillsManagerList: (workspace) => listSkills(textOf(workspace)),
  skillsRead: (workspace, slug) => readSkill(textOf(workspace), textOf(slug)),
  // The skill is rebuilt from three fields, so anything else the page puts into it is dropped.
  skillsSave: (workspace, skill, scope) => saveSkill(textOf(workspace), draftOf(skill), ownScope(scope)),
  skillsDelete: (workspace, slug, scope) => deleteSkill(textOf(workspace), textOf(slug), anyScope(scope)),
  skillsImportDir: (workspace, folder, scope) =>
    importSkillDir(textOf(workspace), textOf(folder), ownScope(scope)),
  skillsForkBuiltin: (workspace, slug, scope) =>
    forkBuiltinSkill(textOf(workspace), textOf(slug), ownScope(scope)),
  skillsRoots: (workspace) => ({ global: globalSkillsRoot(), workspace: skillsRoot(textOf(workspace)) }),
  skillsReadFile: (workspace, slug, path, scope) =>
    readSkillFile(textOf(workspace), textOf(slug), textOf(path), anyScope(scope)),
  skillsMarketplaceList: (workspace) => listMarketplaceSkills(textOf(workspace)),
  // The workspace is part of the call but has no bearing on an installed marketplace skill.
  skillsMarketplaceInstall: (_workspace, slug) => installMarketplaceSkill(textOf(slug)),
  skillsMarketplaceRemove: (_workspace, slug) => removeInstalledSkill(textOf(slug)),
  // A consent that could not be stored comes back as an error record, so the page does not take
  // the folder for trusted.
  skillsTrust: (workspace) =>
    trustFolder(textOf(workspace)) ? { ok: true } : { ok: false, error: 'The consent could not be kept.' },
}

/** Whole, for the page may write it back. */
async function readSkill(workspace: string, slug: string): Promise<SkillDocument | null> {
  const skill = await loadWholeSkill(workspace, slug)
  // The files are looked up by the slug and scope of the skill that was found, so they belong to
  // the same copy as the body. A missing skill stays null, and no files are asked for.
  return skill && { ...skill, files: await skillFiles(workspace, skill.slug, skill.scope) }
}

/**
 * What is no record gives a draft of empty texts; refusing a skill without a name is left to
 * saveSkill.
 */
function draftOf(skill: unknown) {
  const { name, description, body } = isRecord(skill) ? skill : {}
  return { name: textOf(name), description: textOf(description), body: textOf(body) }
}

/**
 * 'builtin', a misspelt scope and none at all become 'workspace', so a write never aims at the
 * built-in skills.
 */
const ownScope = (scope: unknown): OwnSkillScope => (scope === 'global' ? 'global' : 'workspace')

/** Without one, whoever is asked takes the scope that it takes by itself. */
const anyScope = (scope: unknown): SkillScope | undefined =>
  scope === 'builtin' || scope === 'global' || scope === 'workspace' ? scope : undefined
