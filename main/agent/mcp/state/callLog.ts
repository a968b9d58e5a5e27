import type { McpCallLogEntry } from '../../../../shared/mcp.ts'

const MAX_ENTRIES = 100
const entries: McpCallLogEntry[] = []

export function logToolCall(entry: McpCallLogEntry): void {
  entries.push(entry)
  entries.splice(0, entries.length - MAX_ENTRIES)
}

/** The last calls of servers, the oldest first. */
export const callLog = (): McpCallLogEntry[] => [...entries]

export const clearCallLog = (): void => void entries.splice(0)
