import { realpathSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join, parse, resolve } from 'node:path'
import { takingTurns } from '../../../shared/base/async.ts'
import type { SkillEntry, SkillScope } from '../../../shared/learned/skills.ts'
import { platform } from '../../platform/index.ts'
import { dropOldest } from '../../services/dropOldest.ts'
import { readFolderFile } from '../../services/files/folderFile.ts'
import { isInside } from '../../services/files/roots.ts'
import { guardedSlug, type ParsedSkill, parseSkillMarkdown, readWhole, SKILL_FILE } from './document.ts'

export interface LoadedSkill extends ParsedSkill {
  slug: string
  path: string
  scope: SkillScope
}

const MAX_SKILLS = 100
const MAX_BYTES = 2 * 1024 * 1024

export const builtinSkillsRoot = (): string => {
  const named = process.env.VAROVA_SKILLS_BUILTIN_DIR
  return named ? resolve(named) : join(platform().paths.resources(), 'skills')
}
export const globalSkillsRoot = (): string => join(platform().paths.userData(), 'skills')
export const skillsRoot = (workspace: string): string => join(workspace.trim() || '.', '.varova', 'skills')

export function scopeRoot(workspace: string, scope: SkillScope): string {
  if (scope === 'builtin') return builtinSkillsRoot()
  return scope === 'global' ? globalSkillsRoot() : skillsRoot(workspace)
}

/** Whose skill counts when several have the same slug. */
const NEAREST_FIRST: readonly SkillScope[] = ['workspace', 'global', 'builtin']
/** The same while the user has not said that they trust the folder. */
const OWN_FIRST: readonly SkillScope[] = ['global', 'builtin', 'workspace']

/** The skills that a workspace has, one for each slug. Unchanged documents give the same records again. */
export async function listSkills(workspace: string): Promise<SkillEntry[]> {
  const lists = await Promise.all(
    NEAREST_FIRST.toReversed().map((scope) => (isThere(workspace, scope) ? listScope(workspace, scope) : [])),
  )
  // A map keeps the place of an entry that a nearer scope replaces.
  return [...new Map(lists.flat().map((skill) => [skill.slug, skill])).values()]
}

async function listScope(workspace: string, scope: SkillScope): Promise<SkillEntry[]> {
  const root = scopeRoot(workspace, scope)
  const found = await readdir(root, { withFileTypes: true }).catch(() => [])
  const slugs = found.flatMap((entry) => (entry.isDirectory() ? [entry.name] : [])).sort()
  const skills = await Promise.all(
    slugs.slice(0, MAX_SKILLS).map((slug) => entryOf(workspace, scope, slug, join(root, slug, SKILL_FILE))),
  )
  return skills.filter((skill) => skill !== null)
}

/** By path. Reading and cutting up three hundred documents would hold up the window before each run. */
const known = new Map<string, { stamp: string; skill: SkillEntry }>()

async function entryOf(
  workspace: string,
  scope: SkillScope,
  slug: string,
  path: string,
): Promise<SkillEntry | null> {
  const found = await stat(path).catch(() => null)
  if (!found) return null
  const stamp = [scope, found.mtimeMs, found.ctimeMs, found.size, found.ino].join()
  const old = known.get(path)
  if (old?.stamp === stamp) return old.skill
  const text = readSkillText(workspace, scope, slug)
  if (text === null) return null
  const { name, description } = parseSkillMarkdown(text, slug)
  const skill = Object.freeze({ slug, name, description, path, scope })
  known.set(path, { stamp, skill })
  dropOldest(known, 10 * MAX_SKILLS)
  return skill
}

/** Where the skill lives that counts. */
export function scopeOf(workspace: string, slug: string): SkillScope | null {
  const name = guardedSlug(slug)
  if (!name) return null
  return NEAREST_FIRST.find((scope) => readSkillText(workspace, scope, name) !== null) ?? null
}

/** @param isTrusted whether the folder's skill may stand for one that the user has under the same slug */
export const loadSkill = (workspace: string, slug: string, isTrusted = true): Promise<LoadedSkill | null> =>
  load(workspace, slug, isTrusted ? NEAREST_FIRST : OWN_FIRST, parseSkillMarkdown)

/** With all of its text, for an editor that will write it back. */
export const loadWholeSkill = (workspace: string, slug: string): Promise<LoadedSkill | null> =>
  load(workspace, slug, NEAREST_FIRST, readWhole)

function load(
  workspace: string,
  slug: string,
  order: readonly SkillScope[],
  parseText: typeof readWhole,
): Promise<LoadedSkill | null> {
  return serializedSkillTx(async () => {
    const name = guardedSlug(slug)
    for (const scope of name ? order : []) {
      const text = readSkillText(workspace, scope, name ?? '')
      if (text === null) continue
      const path = join(scopeRoot(workspace, scope), name ?? '', SKILL_FILE)
      return { slug: name ?? '', ...parseText(text, name ?? ''), path, scope }
    }
    return null
  })
}

/** The document of one scope. Null when it is no file, too large, or leads out of the workspace. */
export function readSkillText(workspace: string, scope: SkillScope, slug: string): string | null {
  if (!isThere(workspace, scope)) return null
  const path = resolve(scopeRoot(workspace, scope), slug, SKILL_FILE)
  // The user's own skills may lie elsewhere, behind a link.
  const bounds = scope === 'workspace' ? workspace.trim() : parse(path).root
  const file = readFolderFile(bounds, path, MAX_BYTES)
  return file && file.size <= MAX_BYTES ? file.bytes.toString('utf8') : null
}

/** The real folder of a skill, or null when it leads out of the workspace or is missing. */
export function skillFolder(workspace: string, scope: SkillScope, slug: string): string | null {
  if (!isThere(workspace, scope)) return null
  try {
    const folder = realpathSync(join(scopeRoot(workspace, scope), slug))
    return scope !== 'workspace' || isInside(realpathSync(workspace.trim()), folder) ? folder : null
  } catch {
    return null
  }
}

/** Without an open folder there is no folder's library. */
const isThere = (workspace: string, scope: SkillScope): boolean =>
  scope !== 'workspace' || workspace.trim() !== ''

/** One after another: whoever reads a document to change it sees what the one before has written. */
export const serializedSkillTx = takingTurns()
