import { folderText } from '../../../services/files/folderFile.ts'

const FILES = ['AGENTS.md', 'PLIMO.md', 'MEMORY.md']
const MAX_CHARS = 6000

/**
 * What the agent is to remember: the user's own memory, then the workspace's files until there is enough.
 *
 * @param partOf what counts of a file
 */
export function memoryText(
  memory: string | undefined,
  workspace: string,
  partOf = (text: string): string => text,
): string {
  const known = (memory ?? '').trim().slice(0, MAX_CHARS)
  const parts = known ? [known] : []
  let length = known.length
  for (const name of FILES) {
    if (length >= MAX_CHARS * 2) break
    const text = partOf(folderText(workspace, name)).trim()
    if (text === '' || text === known) continue
    const part = `[${name}]\n${text.slice(0, MAX_CHARS)}`
    parts.push(part)
    length += part.length
  }
  return parts.join('\n\n')
}
