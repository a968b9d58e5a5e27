/*
 * Offers the skills of the shipped catalogue and copies them to the global library or removes them
 * there. Installing reads the shipped document by its slug and writes it into a global folder; the
 * list marks an entry by comparing its slug with the global skills. Failures come back as a result
 * with `ok: false`, or as an empty list, and aren't thrown.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { SkillCatalogueEntry, SkillOpResult } from '../../../shared/learned/skills.ts'
import { readJson } from '../../services/files/jsonStore.ts'
import { replaceFile } from '../../services/files/replaceFile.ts'
import { SKILL_FILE, slugifySkillName } from './document.ts'
import { folderToWrite } from './library.ts'
import { builtinSkillsRoot, globalSkillsRoot, listSkills, readSkillText } from './scopes.ts'

const NO_SLUG: SkillOpResult = { ok: false, output: 'invalid skill slug' }

export async function listMarketplaceSkills(workspace: string): Promise<SkillCatalogueEntry[]> {
  try {
    const file = readJson(join(builtinSkillsRoot(), 'marketplace.json'))?.value
    const offered = isRecord(file) && Array.isArray(file.skills) ? file.skills : []
    const skills = await listSkills(workspace)
    const installed = new Set(skills.flatMap(({ slug, scope }) => (scope === 'global' ? [slug] : [])))
    return offered.filter(isRecord).map((entry) => ({
      ...(entry as unknown as SkillCatalogueEntry),
      installed: installed.has(String(entry.slug)),
    }))
  } catch {
    return []
  }
}

/** Copies a shipped document to the user's own skills, where it can be changed. */
export async function installMarketplaceSkill(slug: string): Promise<SkillOpResult> {
  // `slugifySkillName` turns a blank into the name skill, so blanks have to be stopped before it.
  if (!slug.trim()) return NO_SLUG
  const name = slugifySkillName(slug)
  try {
    const text = readSkillText('', 'builtin', name)
    if (text === null) throw new Error(`there is no shipped skill ${name}`)
    // A copy that is there stays as it is, with whatever the user has changed in it.
    if (readSkillText('', 'global', name) !== null)
      return { ok: true, output: `Skill ${name} is already installed.` }
    // Only SKILL.md is written; other files in the shipped folder stay behind.
    await replaceFile(join(await folderToWrite('', 'global', name), SKILL_FILE), text)
    return { ok: true, output: `Installed skill ${name} to global scope (available in every project).` }
  } catch (error) {
    return { ok: false, output: `install failed: ${messageOf(error)}` }
  }
}

export async function removeInstalledSkill(slug: string): Promise<SkillOpResult> {
  // Otherwise a blank slug would become skill and delete the folder of that name.
  if (!slug.trim()) return NO_SLUG
  const name = slugifySkillName(slug)
  try {
    // `force` makes a missing folder a success. The slug holds only a-z, 0-9 and dashes, so ../Web
    // becomes web and stays below the root.
    await rm(join(globalSkillsRoot(), name), { recursive: true, force: true })
    return { ok: true, output: `Removed global skill ${name}.` }
  } catch (error) {
    return { ok: false, output: `remove failed: ${messageOf(error)}` }
  }
}
