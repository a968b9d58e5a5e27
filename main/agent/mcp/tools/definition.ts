import { isRecord } from '../../../../shared/base/isRecord.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import type { McpToolInfo } from '../../../../shared/mcp.ts'
import { canonicalJson } from '../../../services/canonicalJson.ts'

/** The parts of a definition that can mislead, by the names under which the user reads of them. */
const PARTS: Record<string, (tool: McpToolInfo) => unknown> = {
  description: ({ description }) => description,
  'input schema': ({ inputSchema }) => inputSchema,
  annotations: ({ annotations }) => annotations,
}

/** Each part as canonical JSON. */
export type Definition = Readonly<Record<string, string>>

export const definitionOf = (tool: McpToolInfo): Definition =>
  Object.fromEntries(Object.entries(PARTS).map(([name, part]) => [name, canonicalJson(part(tool))]))

export const changedParts = (before: Definition, now: Definition): string[] =>
  Object.keys(PARTS).filter((part) => before[part] !== now[part])

/** A tool with the definition that the user knows, and the one to be reviewed. */
export interface Change {
  name: string
  accepted: Definition
  shown: Definition
}

const MAX_TEXT = 16_000
/** Of one tool. */
const MAX_MEMBERS = 40
const MAX_PATH = 200
/** However much has changed, this much is shown of each member. */
const MIN_EXCERPT = 80
/** What is shown of the words before a change, when a text is too long to be shown whole. */
const LEAD = 40

/**
 * What has changed, for the user to read: `-` stands before every line of what was, `+` before what is now. No line of
 * the server's own can so pass for one of ours.
 */
export function describeChanges(changes: readonly Change[]): string {
  const tools = changes.map(({ name, accepted, shown }) => ({
    name,
    members: changedMembers(accepted, shown),
  }))
  const count = tools.reduce((sum, { members }) => sum + members.length, 1)
  const limit = Math.max(MIN_EXCERPT, Math.floor(MAX_TEXT / count / 2))
  return tools
    .map(({ name, members }) => {
      const lines = members.slice(0, MAX_MEMBERS).flatMap((member) => excerpts(member, limit))
      if (members.length === 0) lines.push('(as it was accepted before)')
      if (members.length > MAX_MEMBERS) lines.push(`⟨… +${members.length - MAX_MEMBERS}⟩`)
      return [`${toolTitle(name)}:`, ...lines].join('\n')
    })
    .join('\n\n')
}

/** A tool's name, which is the server's to choose, as part of a sentence. */
export const toolTitle = (name: string): string => visibleText(oneLine(name, 80))

interface Member {
  path: string
  before: string | undefined
  now: string | undefined
}

function changedMembers(before: Definition, now: Definition): Member[] {
  return changedParts(before, now).flatMap((part) => {
    const [old, fresh] = [before, now].map((definition) => membersOf(part, definition[part]))
    const paths = new Set([...(old?.keys() ?? []), ...(fresh?.keys() ?? [])])
    return [...paths]
      .map((path) => ({ path, before: old?.get(path), now: fresh?.get(path) }))
      .filter((member) => member.before !== member.now)
  })
}

/** By their paths, the values inside a part; none when the tool has no such part. */
function membersOf(part: string, json = 'null'): Map<string, string> {
  const value: unknown = JSON.parse(json)
  if (value === null) return new Map()
  // Words are read as they are written, whatever else as what it is.
  return new Map(typeof value === 'string' ? [[part, value]] : leavesOf(part, value))
}

function leavesOf(path: string, value: unknown): [string, string][] {
  const members = isRecord(value) ? Object.entries(value) : []
  if (members.length === 0) return [[path, canonicalJson(value)]]
  // Quoted where a name could be taken for a path.
  return members.flatMap(([name, member]) =>
    leavesOf(`${path} › ${/^[\w$-]+$/.test(name) ? name : JSON.stringify(name)}`, member),
  )
}

function excerpts({ path, before, now }: Member, limit: number): string[] {
  const [old, fresh] = [before, now].map((text) => text && visibleText(text).replaceAll('\r\n', '\n'))
  const same = sharedStart(old ?? '', fresh ?? '')
  const side = (sign: string, text: string | undefined) =>
    text === undefined
      ? []
      : [`${visibleText(oneLine(path, MAX_PATH))}: ${excerpt(text, same, limit)}`.replace(/^/gm, `${sign} `)]
  return [...side('-', old), ...side('+', fresh)]
}

/** A text whole, or from where it differs: a long beginning must not push the change out of sight. */
function excerpt(text: string, same: number, limit: number): string {
  if (text.length <= limit) return text
  const from = Math.max(0, same - LEAD)
  const rest = text.length - from - limit
  return `${from > 0 ? '…' : ''}${text.slice(from, from + limit)}${rest > 0 ? `⟨… +${rest}⟩` : ''}`
}

function sharedStart(a: string, b: string): number {
  let at = 0
  while (at < a.length && a[at] === b[at]) at++
  return at
}
