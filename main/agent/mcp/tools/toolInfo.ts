import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { McpToolAnnotations, McpToolInfo } from '../../../../shared/mcp.ts'
import { scanToolDescription } from '../../../../shared/mcpScan.ts'

/** One entry of a server's list; null for what is no tool. */
export function mapTool(raw: unknown): McpToolInfo | null {
  if (!isRecord(raw) || typeof raw.name !== 'string' || !raw.name) return null
  const description = typeof raw.description === 'string' ? raw.description : undefined
  // Some servers write their members the other way.
  const inputSchema = raw.inputSchema ?? raw.input_schema
  const annotations = parseAnnotations(raw.annotations)
  const suspicious = scanToolDescription(description)
  return {
    name: raw.name,
    ...(description !== undefined && { description }),
    ...(inputSchema != null && { inputSchema }),
    ...(annotations && { annotations }),
    ...(suspicious.length > 0 && { suspicious }),
    ...(isDestructiveTool(annotations) && { destructive: true }),
  }
}

const HINTS = ['readOnlyHint', 'destructiveHint', 'idempotentHint', 'openWorldHint'] as const

function parseAnnotations(raw: unknown): McpToolAnnotations | undefined {
  if (!isRecord(raw)) return undefined
  const annotations: McpToolAnnotations = {}
  const title = typeof raw.title === 'string' ? raw.title.trim() : ''
  if (title) annotations.title = title
  for (const hint of HINTS) if (typeof raw[hint] === 'boolean') annotations[hint] = raw[hint]
  return Object.keys(annotations).length > 0 ? annotations : undefined
}

const isDestructiveTool = (annotations: McpToolAnnotations = {}): boolean =>
  annotations.readOnlyHint === false || annotations.destructiveHint === true

/** By code units, so that the order is the same on every machine. */
export const sortTools = (tools: readonly McpToolInfo[]): McpToolInfo[] =>
  [...tools].sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0))

/** A list that a server's answer holds under this name; empty when there is none. */
export function listOf(result: unknown, key: string): unknown[] {
  const list = isRecord(result) ? result[key] : undefined
  return Array.isArray(list) ? list : []
}
