import { open, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { isInside } from '../../../services/files/roots.ts'

const MAX_FILES = 5
const MAX_FILE_CHARS = 8000
const MAX_MENTION_CHARS = 512
/** No character takes more than three bytes a unit, so this always holds one character more than is kept. */
const MAX_FILE_BYTES = (MAX_FILE_CHARS + 1) * 3

/** A user's text with the workspace files behind it that it names with "@". */
export async function expandMentions(text: string, workspace: string): Promise<string> {
  const seen = new Set<string>()
  const blocks: string[] = []
  for (const [, word = ''] of text.matchAll(/@(\S+)/g)) {
    if (blocks.length >= MAX_FILES) break
    const mention = word.replace(/[,.;:!?)\]}'"]+$/, '')
    const path = resolve(workspace, mention)
    if (mention === '' || mention.includes('..') || mention.length > MAX_MENTION_CHARS) continue
    if (!isInside(workspace, path) || seen.has(path)) continue
    seen.add(path)
    const content = await readStart(path)
    if (content !== null) blocks.push(`\n\n[File @${mention}]:\n${content}`)
  }
  return text + blocks.join('')
}

/** Null for what is no readable file. */
async function readStart(path: string): Promise<string | null> {
  try {
    return (await stat(path)).isFile() ? await firstChars(path) : null
  } catch {
    return null
  }
}

async function firstChars(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(MAX_FILE_BYTES), 0, MAX_FILE_BYTES, 0)
    const text = buffer.toString('utf8', 0, bytesRead)
    return text.length > MAX_FILE_CHARS ? `${text.slice(0, MAX_FILE_CHARS)}\n… [truncated]` : text
  } finally {
    await file.close()
  }
}
