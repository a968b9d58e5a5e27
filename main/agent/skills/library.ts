import { constants } from 'node:fs'
import { copyFile, lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path'
import type { OwnSkillScope, SkillScope } from '../../../shared/learned/skills.ts'
import { readFolderFile } from '../../services/files/folderFile.ts'
import { placeInside } from '../../services/files/placeInside.ts'
import { replaceFile } from '../../services/files/replaceFile.ts'
import { isInside } from '../../services/files/roots.ts'
import { sameText } from '../memory/facts.ts'
import { noteOwnSkill } from '../memory/ownSkills.ts'
import {
  guardedSlug,
  parseSkillMarkdown,
  readWhole,
  SKILL_FILE,
  serializeSkill,
  slugifySkillName,
  validateSkillMarkdown,
} from './document.ts'
import { skillGateQuarantine } from './gate.ts'
import { scanSkillFile } from './scan.ts'
import { builtinSkillsRoot, readSkillText, scopeOf, scopeRoot, skillFolder } from './scopes.ts'

const MAX_BYTES = 2 * 1024 * 1024

/** Writes a skill under the slug of its name, in place of an earlier one of that name. */
export async function saveSkill(
  workspace: string,
  { name, description = '', body }: { name: string; description?: string; body: string },
  scope: OwnSkillScope = 'workspace',
): Promise<string> {
  if (!name.trim()) throw new Error('A skill needs a name.')
  const slug = freeSlug(workspace, scope, name)
  const folder = await folderToWrite(workspace, scope, slug)
  await replaceFile(await placeIn(folder, SKILL_FILE), serializeSkill(name, description, {}, body))
  if (scope === 'workspace') noteOwnSkill(workspace, slug)
  return slug
}

/** Removes one copy, the nearest unless a scope is given. One of a farther scope then shows again. */
export async function deleteSkill(workspace: string, slug: string, scope?: SkillScope): Promise<boolean> {
  const name = guardedSlug(slug)
  const target = name && (scope ?? scopeOf(workspace, name))
  if (!name || !target || target === 'builtin') return false
  // The folder that holds it must be ours; the skill itself may be a link, and then the link goes.
  const root = skillFolder(workspace, target, '')
  if (!root) return false
  try {
    await rm(join(root, name), { recursive: true })
    return true
  } catch {
    return false
  }
}

/** Copies a shipped skill to where it can be changed. */
export async function forkBuiltinSkill(
  workspace: string,
  slug: string,
  scope: OwnSkillScope = 'workspace',
): Promise<string | null> {
  const name = guardedSlug(slug)
  if (!name || readSkillText(workspace, 'builtin', name) === null) return null
  try {
    await copyFolder(join(builtinSkillsRoot(), name), await folderToWrite(workspace, scope, name))
    if (scope === 'workspace') noteOwnSkill(workspace, name)
    return name
  } catch {
    return null
  }
}

/**
 * Takes in a folder with a skill. One that speaks against the user is taken in too, and stays in quarantine. Fails with
 * the reasons when the document is none; null when it can't be read or written, or a newer version is there.
 */
export async function importSkillDir(
  workspace: string,
  source: string,
  scope: OwnSkillScope = 'workspace',
): Promise<string | null> {
  const folder = source.trim()
  const file = folder ? readFolderFile(folder, SKILL_FILE, MAX_BYTES) : null
  if (!file || file.size > MAX_BYTES) return null
  const text = file.bytes.toString('utf8')
  const { ok, errors } = validateSkillMarkdown(text)
  if (!ok) throw new Error(errors.join('\n'))

  const origin = basename(folder)
  const { name, meta } = parseSkillMarkdown(text, origin)
  const slug = freeSlug(workspace, scope, name || origin)
  const there = readSkillText(workspace, scope, slug)
  if (there !== null && (readWhole(there, slug).meta.version ?? 1) > (meta.version ?? 1)) return null
  const findings = scanSkillFile(origin, text)
  try {
    const target = await folderToWrite(workspace, scope, slug)
    // Before the document is there: a run that begins meanwhile must not find it unjudged.
    if (findings.length > 0) skillGateQuarantine(slug, findings)
    await copyFolder(folder, target)
    return slug
  } catch {
    return null
  }
}

const MAX_COMPANIONS = 40
const MAX_DEPTH = 3

/** What lies beside a skill's document, as paths from its folder. */
export async function skillFiles(workspace: string, slug: string, scope?: SkillScope): Promise<string[]> {
  const name = guardedSlug(slug)
  const home = name && (scope ?? scopeOf(workspace, name))
  const folder = name && home ? skillFolder(workspace, home, name) : null
  if (!folder) return []
  const files: string[] = []
  const walk = async (path: string, depth: number): Promise<void> => {
    if (files.length >= MAX_COMPANIONS) return
    const entries = await readdir(join(folder, path), { withFileTypes: true })
    for (const entry of entries) {
      const below = path ? `${path}/${entry.name}` : entry.name
      if (entry.isDirectory() && depth < MAX_DEPTH) await walk(below, depth + 1)
      if (entry.isFile() && entry.name !== SKILL_FILE) files.push(below)
    }
  }
  return walk('', 0).then(
    () => files,
    () => [],
  )
}

/** The text of such a file, for the page. */
export async function readSkillFile(
  workspace: string,
  slug: string,
  path: string,
  scope: SkillScope = 'workspace',
): Promise<string> {
  const name = guardedSlug(slug)
  const way = path.trim()
  if (!workspace.trim() || !name || !way) throw new Error('bad skill slug')
  if (way.includes('..') || isAbsolute(way)) throw new Error('bad companion path')
  const folder = skillFolder(workspace, scope, name)
  const place = await realpath(join(scopeRoot(workspace, scope), name, way))
  if (!folder || !isInside(folder, place)) throw new Error('companion path escapes skill dir')
  const file = readFolderFile(folder, place, MAX_BYTES)
  if (!file) throw new Error('companion is no file')
  return file.bytes.toString('utf8')
}

export function skillVersion(workspace: string, slug: string): number {
  const scope = scopeOf(workspace, slug)
  const text = scope && readSkillText(workspace, scope, slug.trim())
  return (text && readWhole(text, slug).meta.version) || 1
}

/**
 * The slug for a name. Names in other scripts have few Latin letters or none, and would all share one folder: the
 * second gets a number.
 */
export function freeSlug(workspace: string, scope: SkillScope, name: string): string {
  const slug = slugifySkillName(name)
  const lettersOf = (text: string) => sameText(text.replace(/[^\p{L}\p{M}\p{N}]+/gu, ' '))
  for (let count = 1; ; count++) {
    const candidate = count === 1 ? slug : `${slug}-${count}`
    const there = readSkillText(workspace, scope, candidate)
    if (there === null || lettersOf(readWhole(there, candidate).name) === lettersOf(name)) return candidate
  }
}

/** The real folder of a skill that is to be written. */
export async function folderToWrite(workspace: string, scope: SkillScope, slug: string): Promise<string> {
  if (scope === 'builtin') throw new Error('Shipped skills can only be copied.')
  if (scope === 'workspace' && !workspace.trim()) throw new Error('WORKSPACE_REQUIRED')
  const folder = join(scopeRoot(workspace, scope), slug)
  if (scope === 'workspace') await placeInside(workspace.trim(), relative(workspace.trim(), folder))
  await mkdir(folder, { recursive: true })
  return realpath(folder)
}

/** Copies all regular files. A link counts only when it stays in the folder that is copied. */
async function copyFolder(source: string, target: string): Promise<void> {
  const from = await realpath(source)
  if (from === target) return
  // Listed before anything is written: the target may lie in the source.
  for (const path of await filesIn(from, target)) {
    const place = await placeIn(target, path)
    await mkdir(dirname(place), { recursive: true })
    await copyFile(join(from, path), place, constants.COPYFILE_FICLONE)
  }
}

async function filesIn(folder: string, skipped: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true })
  const kept = await Promise.all(
    entries.map(async (entry) => {
      const path = join(entry.parentPath, entry.name)
      if (isInside(skipped, path)) return []
      const real = entry.isSymbolicLink() ? await realpath(path).catch(() => null) : path
      const isFile = real && isInside(folder, real) && (await lstat(real)).isFile()
      return isFile ? [relative(folder, path)] : []
    }),
  )
  return kept.flat()
}

/** A link that lies in the way gives place, so that nothing is written through it. */
async function placeIn(folder: string, path: string): Promise<string> {
  let place = folder
  for (const step of path.split(sep)) {
    place = join(place, step)
    const found = await lstat(place).catch(() => null)
    if (found?.isSymbolicLink()) await rm(place)
  }
  return place
}
