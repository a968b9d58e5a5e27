/** A server's or tool's name as a part of the name the model calls. It can carry no separator into it. */
export function slugMcpName(name: string): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '_')
    .replace(/^_+|_+$/g, '')
  return slug || 'mcp'
}

/** The name by which the model calls a server's tool. */
export const agentName = (server: string, tool: string): string =>
  `mcp__${slugMcpName(server)}__${slugMcpName(tool)}`

/** The server and the tool in a name that a model calls, `mcp__<server>__<tool>`; null for any other name. */
export function splitMcpName(name: string): { server: string; tool: string } | null {
  const [, server, tool] = /^mcp__(.+?)__(.+)$/s.exec(name) ?? []
  return server && tool ? { server, tool } : null
}
