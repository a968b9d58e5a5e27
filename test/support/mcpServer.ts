import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { MCPServerConfig } from '../../shared/mcp.ts'

const packages = createRequire(import.meta.url)

/** The program of a published server, started by its path: nothing is fetched. */
const program = (name: string): string =>
  join(dirname(packages.resolve(`@modelcontextprotocol/${name}/package.json`)), 'dist/index.js')

/** A real server with a tool for everything that the protocol knows. */
export const everythingServer = (more: Partial<MCPServerConfig> = {}): MCPServerConfig => ({
  id: 'everything',
  name: 'everything',
  enabled: true,
  command: process.execPath,
  args: [program('server-everything'), 'stdio'],
  ...more,
})

/** A real server that reads and writes in the open folder. */
export const filesystemServer = (more: Partial<MCPServerConfig> = {}): MCPServerConfig => ({
  id: 'filesystem',
  name: 'Filesystem',
  enabled: true,
  command: process.execPath,
  args: [program('server-filesystem'), '$' + '{workspace}'],
  ...more,
})

interface Message {
  id?: unknown
  method?: string
  // biome-ignore lint/suspicious/noExplicitAny: whatever a test makes of it
  params?: any
  result?: unknown
  error?: unknown
}

export interface Side {
  /** Writes a message, with "jsonrpc" in front. */
  say(message: object): void
  /** Answers the message that is being read. */
  answer(result: unknown): void
  /** Writes as it stands. */
  print(text: string): void
  /** All that has come so far. */
  seen: Message[]
}

/**
 * An odd server: a program that does with each message what `take` says, and shakes hands by itself unless `take` returns
 * true. The function runs in another process, so it can use nothing from around it.
 */
export function scriptedServer(
  take: (message: Message, side: Side) => unknown,
  more: Partial<MCPServerConfig> = {},
): MCPServerConfig {
  const source = `
    const seen = []
    const print = (text) => process.stdout.write(text)
    const say = (message) => print(JSON.stringify({ jsonrpc: '2.0', ...message }) + '\\n')
    require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const message = JSON.parse(line)
      seen.push(message)
      const answer = (result) => say({ id: message.id, result })
      const isDone = (${take})(message, { say, print, seen, answer })
      if (message.method === 'initialize' && isDone !== true) answer({ protocolVersion: message.params.protocolVersion })
    })`
  return { id: 'x', name: 'X', enabled: true, command: process.execPath, args: ['-e', source], ...more }
}
