import type { Hit } from '../../../services/files/search/matchFiles.ts'

const CODE_SEARCH_PER_FILE_CAP = 5

/**
 * The lines by how many of the words they hold; of equal ones those first that define what was looked for. No file
 * takes all the room.
 *
 * @param words in lower case
 */
export function rankLines(hits: readonly Hit[], words: readonly string[]): Hit[] {
  const shown = new Map<string, number>()
  return hits
    .map((hit) => ({ hit, held: wordsHeldIn(hit.text, words), defines: definitionRank(hit.text, words) }))
    .sort((a, b) => b.held - a.held || b.defines - a.defines)
    .map(({ hit }) => hit)
    .filter(({ file }) => {
      const count = (shown.get(file) ?? 0) + 1
      shown.set(file, count)
      return count <= CODE_SEARCH_PER_FILE_CAP
    })
}

export function wordsHeldIn(text: string, words: readonly string[]): number {
  const lower = text.toLowerCase()
  return words.filter((word) => lower.includes(word)).length
}

/** The name behind a keyword, in the languages that have one for what they define. */
const NAMED =
  /(?:^|[\s(])(?:function\*?|class|interface|type|enum|struct|trait|def|fn|func|fun|module|namespace|record|protocol|const|let|var|val)\s+(?:\([^)]*\)\s*)?([\w$]+)/
/** A method or a C function: its name, its arguments, and a body that begins. */
const WITH_BODY = /^(?:[\w<>[\],.*&:]+\s+){0,6}\*?([\w$]+)\s*\([^;]*\{$/
const NOT_A_NAME = /^(?:if|for|while|switch|catch|return|with|function)$/

/** 2 where one of the words is defined, 1 where it is a part of the name that is defined. */
function definitionRank(line: string, words: readonly string[]): number {
  const name = (NAMED.exec(line) ?? WITH_BODY.exec(line))?.[1]?.toLowerCase()
  if (name === undefined || NOT_A_NAME.test(name)) return 0
  if (words.includes(name)) return 2
  return words.some((word) => name.includes(word)) ? 1 : 0
}
