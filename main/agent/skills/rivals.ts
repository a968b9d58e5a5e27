import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { RivalImportResult, RivalSkillSource } from '../../../shared/learned/rivals.ts'
import type { OwnSkillScope } from '../../../shared/learned/skills.ts'
import { platform } from '../../platform/index.ts'
import { readFolderFile } from '../../services/files/folderFile.ts'
import { readWhole, SKILL_FILE } from './document.ts'
import { freeSlug, importSkillDir } from './library.ts'
import { readSkillText } from './scopes.ts'

const MAX_FOLDERS = 200
const MAX_BYTES = 2 * 1024 * 1024

/** Other coding agents that keep skills as we do, and where in the user's home. */
const SOURCES = [
  { id: 'claude', label: 'Claude Code', folder: '.claude/skills' },
  { id: 'codex', label: 'Codex', folder: '.codex/skills' },
  { id: 'opencode', label: 'OpenCode', folder: '.config/opencode/skills' },
  { id: 'antigravity', label: 'Antigravity', folder: '.gemini/config/skills' },
  { id: 'gemini', label: 'Gemini CLI', folder: '.gemini/skills' },
] as const

export const detectRivalSkills = (): Promise<RivalSkillSource[]> =>
  Promise.all(
    SOURCES.map(async ({ id, label, folder }) => {
      const root = join(platform().paths.home(), folder)
      return { id, label, root, count: (await skillFoldersIn(root)).length }
    }),
  )

/** Takes over what the user doesn't have yet. Only the folders of other agents can be named. Never fails. */
export async function importAllSkillsFrom(
  workspace: string,
  source: string,
  scope: OwnSkillScope,
): Promise<RivalImportResult> {
  const known = (await detectRivalSkills()).find(({ root }) => resolve(source) === root)
  const folders = known ? await skillFoldersIn(known.root) : []
  const result = { imported: 0, failed: 0 }
  // All are looked up before the first is copied: only what was there before stays as it is.
  for (const folder of folders.filter((each) => !isThere(workspace, scope, each))) {
    const slug = await importSkillDir(workspace, folder, scope).catch(() => null)
    result[slug ? 'imported' : 'failed']++
  }
  return result
}

function isThere(workspace: string, scope: OwnSkillScope, folder: string): boolean {
  const text = readFolderFile(folder, SKILL_FILE, MAX_BYTES)?.bytes.toString('utf8')
  // What can't be read is left to the import, which counts it as failed.
  if (text === undefined) return false
  return readSkillText(workspace, scope, freeSlug(workspace, scope, readWhole(text, folder).name)) !== null
}

async function skillFoldersIn(root: string): Promise<string[]> {
  const entries = await readdir(root, { withFileTypes: true }).catch(() => [])
  return entries
    .filter((entry) => entry.isDirectory())
    .slice(0, MAX_FOLDERS)
    .map(({ name }) => join(root, name))
    .filter((folder) => existsSync(join(folder, SKILL_FILE)))
}
