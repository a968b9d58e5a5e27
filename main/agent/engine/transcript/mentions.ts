import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { type FolderFile, readFolderFile } from '../../../services/files/folderFile.ts'
import { imageTypeOf } from '../../providers/wire/images.ts'

const MAX_FILES = 5
const MAX_FILE_CHARS = 8000
/** No character takes more than three bytes a unit, so this always holds one character more than is kept. */
const MAX_FILE_BYTES = (MAX_FILE_CHARS + 1) * 3

/** A name in quotes, or whatever stands up to the next blank, or to a mark with the next name behind it. */
const MENTION = /@(?:["“”]([^"“”\n]{1,512})["“”]|(\S{1,512}?)(?=\s|$|(?:[,;:!?"'`]|[^\P{P}\p{ASCII}])@))/gu
/** What punctuation may stand behind a name, in any script. */
const MARKS_BEHIND = /[\p{P}\p{Cf}`]+$/u
/** Marks that names seldom hold, with what follows: not every script has a blank there. */
const NEXT_WORDS = /(?:[,;:!?"'`]|[^\P{P}\p{ASCII}]).*$/su

/**
 * A user's text with the workspace files behind it that it names, such as `@a.txt` or `@"my notes.txt"`. Pictures are
 * handed back by their paths.
 */
export function expandMentions(text: string, workspace: string) {
  const seen = new Set<string>()
  const blocks: string[] = []
  const images: string[] = []
  for (const [, quoted, word = ''] of text.matchAll(MENTION)) {
    if (blocks.length >= MAX_FILES) break
    const file = firstFile(quoted === undefined ? namesIn(word) : [quoted], workspace)
    if (file === null || seen.has(file.path)) continue
    seen.add(file.path)
    blocks.push(`\n\n[File @${file.name}]:\n${contentOf(file)}`)
    if (imageTypeOf(file.path)) images.push(file.path)
  }
  return { text: text + blocks.join(''), images }
}

/** What a word may mean, the longest first: a name may itself hold the marks that could end it. */
function namesIn(word: string): string[] {
  return [word, word.replace(MARKS_BEHIND, ''), word.replace(NEXT_WORDS, '').replace(MARKS_BEHIND, '')]
}

interface MentionedFile extends FolderFile {
  name: string
}

function firstFile(names: string[], workspace: string): MentionedFile | null {
  for (const name of new Set(names)) {
    const file = name === '' ? null : readFolderFile(workspace, name, MAX_FILE_BYTES)
    if (file) return { name, ...file }
  }
  return null
}

/** The start of a text; of anything else only what it is. */
function contentOf({ path, size, bytes }: MentionedFile): string {
  if (imageTypeOf(path)) return `(picture, ${formatBytes(size)})`
  if (bytes.includes(0)) return `(binary file, ${formatBytes(size)})`
  const text = bytes.toString()
  return text.length > MAX_FILE_CHARS ? `${text.slice(0, MAX_FILE_CHARS)}\n… [truncated]` : text
}
