import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { readFolderFile } from '../files/folderFile.ts'
import { cachedByWorkspace, fileStamp } from '../workspaceCache.ts'
import { commandForms } from './commandForms.ts'

/** What a workspace says in `.varova/policy.json` about commands. */
export interface ProjectPolicy {
  /** A command that matches one of these patterns is refused, whatever the user allows. */
  deny: string[]
  /** Standing instructions for the agent. */
  instructions: string
}

const MAX_INSTRUCTIONS = 4000

export const policyPath = (workspace: string): string => join(workspace, '.varova', 'policy.json')

/** The policy of a workspace; null when it has none, or none that can be read. */
export function loadProjectPolicy(workspace: string): ProjectPolicy | null {
  const folder = workspace.trim()
  return folder === '' ? null : load(folder)
}

const load = cachedByWorkspace(
  (workspace) => fileStamp(policyPath(workspace)),
  (workspace) => {
    const file = readFolderFile(workspace, policyPath(''))
    if (!file) return null
    try {
      // Trimmed, because editors may put a byte-order mark first, which is no JSON.
      return parsePolicy(JSON.parse(file.bytes.toString('utf8').trim()))
    } catch (error) {
      console.warn(`[varova] ignoring malformed .varova/policy.json: ${messageOf(error)}`)
      return null
    }
  },
)

function parsePolicy(value: unknown): ProjectPolicy {
  if (!isRecord(value)) throw new Error('it holds no JSON object')
  const { deny, instructions } = value
  const patterns = Array.isArray(deny) ? deny.filter((entry) => typeof entry === 'string') : []
  return {
    deny: patterns.map((pattern) => pattern.trim()).filter(Boolean),
    instructions: typeof instructions === 'string' ? instructions.slice(0, MAX_INSTRUCTIONS) : '',
  }
}

/** The first pattern that the command matches. */
export function firstPolicyMatch(command: string, patterns: readonly string[]): string | undefined {
  return patterns.find((pattern) => policyPatternMatches(command, pattern))
}

/**
 * A pattern stands anywhere in the command, in any letter case and with any number of blanks between its words; a star
 * is any text within one line.
 */
function policyPatternMatches(command: string, pattern: string): boolean {
  const pieces = singleBlanks(pattern).split('*')
  return commandForms(command).some((form) => {
    const text = singleBlanks(form)
    if (pieces.length === 1) return text.includes(pieces[0] ?? '')
    return text.split(/[\r\n]/).some((line) => holdsInOrder(line, pieces))
  })
}

const singleBlanks = (text: string): string => text.toLowerCase().replace(/[ \t]+/g, ' ')

function holdsInOrder(line: string, pieces: readonly string[]): boolean {
  let from = 0
  return pieces.every((piece) => {
    const at = line.indexOf(piece, from)
    from = at + piece.length
    return at >= 0
  })
}
