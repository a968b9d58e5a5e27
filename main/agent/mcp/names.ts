/** A server's or tool's name as a part of the name the model calls. It can carry no separator into it. */
export function slugMcpName(name: string): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '_')
    .replace(/^_+|_+$/g, '')
  return slug || 'mcp'
}
