import type { MCPServerConfig } from '../../../../../shared/mcp.ts'

/** Tool names and patterns, as they are typed. */
export interface ListTexts {
  allow: string
  deny: string
}

type Lists = Required<Pick<MCPServerConfig, 'toolAllow' | 'toolDeny'>>

export const listTexts = ({ toolAllow = [], toolDeny = [] }: MCPServerConfig): ListTexts => ({
  allow: toolAllow.join(', '),
  deny: toolDeny.join(', '),
})

/** The lists that the texts stand for, or null when the server has them already. An empty list clears a stored one. */
export function changedLists(texts: ListTexts, server: MCPServerConfig): Lists | null {
  const lists = { toolAllow: patternsIn(texts.allow), toolDeny: patternsIn(texts.deny) }
  const isSame = (one: readonly string[], other: readonly string[] = []) =>
    one.length === other.length && one.every((pattern, at) => pattern === other[at])
  return isSame(lists.toolAllow, server.toolAllow) && isSame(lists.toolDeny, server.toolDeny) ? null : lists
}

const patternsIn = (text: string): string[] => [
  ...new Set(
    text
      .split(',')
      .map((piece) => piece.trim())
      .filter(Boolean),
  ),
]
