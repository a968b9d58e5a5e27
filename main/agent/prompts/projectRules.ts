/*
 * Gathers a workspace's rule files and policy instructions into one text of limited size. The
 * trimmed path goes through a cache whose key is made from the stamps of the candidate files, and
 * buildRules does the reading. ruleFiles serves both sides, so the files that are read are also
 * the ones that are stamped.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { folderText } from '../../services/files/folderFile.ts'
import { loadProjectPolicy, policyPath } from '../../services/safety/projectPolicy.ts'
import { cachedByWorkspace, fileStamp } from '../../services/workspaceCache.ts'

const MAX_PER_FILE = 4000
const MAX_IN_ALL = 16_000

/** The standing instructions of a workspace: its rule files, then those of its command policy. Empty without any. */
export function collectProjectRules(workspace: string): string {
  const folder = workspace.trim()
  return folder === '' ? '' : collect(folder)
}

const collect = cachedByWorkspace(
  (workspace) =>
    [...ruleFiles(workspace).map((name) => join(workspace, name)), policyPath(workspace)]
      .map(fileStamp)
      .join('|'),
  buildRules,
)

function buildRules(workspace: string): string {
  const chunks: string[] = []
  // Counts only the rule text; headings and truncation marks come on top.
  let room = MAX_IN_ALL
  for (const name of ruleFiles(workspace)) {
    if (room === 0) break
    const text = folderText(workspace, name)
    if (text === '') continue
    const taken = text.slice(0, Math.min(MAX_PER_FILE, room))
    room -= taken.length
    const mark = taken.length < text.length ? '\n… [truncated]' : ''
    chunks.push(`--- rule file: ${name} ---\n${taken}${mark}`)
  }
  // With no room left the slice is empty, and the policy then gets no heading either.
  const instructions = loadProjectPolicy(workspace)?.instructions.trim().slice(0, room)
  if (instructions) chunks.push(`--- command policy (.varova/policy.json) ---\n${instructions}`)
  return chunks.join('\n\n')
}

/** By their paths in the workspace, in the order in which they are read. */
function ruleFiles(workspace: string): string[] {
  const folder = join('.varova', 'rules')
  return ['AGENTS.md', 'CLAUDE.md', ...markdownIn(join(workspace, folder)).map((name) => join(folder, name))]
}

function markdownIn(folder: string): string[] {
  try {
    // Sorted because the order decides which files still find room.
    return readdirSync(folder)
      .filter((name) => /\.md$/i.test(name))
      .sort()
  } catch {
    // A missing or unreadable folder simply means no extra rules.
    return []
  }
}
