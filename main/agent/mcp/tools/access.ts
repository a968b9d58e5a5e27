import type { MCPServerConfig } from '../../../../shared/mcp.ts'

/** Whether the server's own lists let a tool through. Deny wins. */
export function toolAccessAllowed({ toolAllow, toolDeny }: MCPServerConfig, tool: string): boolean {
  const allowed = patternsOf(toolAllow)
  const matches = (pattern: string) => toolPatternToRegExp(pattern).test(tool)
  return !patternsOf(toolDeny).some(matches) && (allowed.length === 0 || allowed.some(matches))
}

const patternsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.map((entry) => String(entry ?? '').trim()).filter(Boolean) : []

const compiled = new Map<string, RegExp>()

/** A whole name, in which "*" stands for any characters and "?" for one. */
function toolPatternToRegExp(pattern: string): RegExp {
  const known = compiled.get(pattern)
  if (known) return known
  const source = pattern
    .replace(/[.+^${}()|[\]\\]/g, '\\$&')
    // One star says as much as a row of them, and costs nothing to try.
    .replace(/\*+/g, '.*')
    .replaceAll('?', '.')
  const made = new RegExp(`^${source}$`, 'isu')
  compiled.set(pattern, made)
  return made
}
