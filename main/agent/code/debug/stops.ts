import type { DebugProtocol } from '@vscode/debugprotocol'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import type { DapClient, DapEvent } from './client.ts'
import type { DebugPosition, DebugVariable } from './evidence.ts'

export const STOP_WAIT_MS = 20_000
const MAX_FRAMES = 5
const MAX_SCOPES = 4
const MAX_VARIABLES = 24
const MAX_VALUE = 200

export interface Stop {
  position: DebugPosition
  variables: DebugVariable[]
}

/** The next stop, or what has ended the program or the connection before it; null when the time is up. */
export function firstStopped(client: DapClient): Promise<DapEvent | null> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(null), STOP_WAIT_MS)
    const hear = (event: DapEvent) => {
      clearTimeout(timer)
      resolve(event)
    }
    client.on('stopped', hear)
    client.on('terminated', hear)
  })
}

export const isStop = (heard: DapEvent | null): boolean => heard?.event === 'stopped'

/** Where the program stands, with the variables that it sees there; null when it does not stand. */
export async function currentStack(client: DapClient, threadId: number): Promise<Stop | null> {
  const { stackFrames: [top] = [] } = await client.request<DebugProtocol.StackTraceResponse['body']>(
    'stackTrace',
    { threadId, levels: MAX_FRAMES },
  )
  if (!top) return null
  const { source, line, column, name, id } = top
  const file = visibleText(source?.path ?? source?.name ?? '(unknown)')
  return {
    position: { file, line, column, frameName: visibleText(String(name)) },
    variables: await readScopes(client, id),
  }
}

/** As many variables as could be read, the innermost of each name. */
async function readScopes(client: DapClient, frameId: number): Promise<DebugVariable[]> {
  const found = new Map<string, DebugProtocol.Variable>()
  try {
    const { scopes = [] } = await client.request<DebugProtocol.ScopesResponse['body']>('scopes', { frameId })
    for (const { variablesReference } of scopes.slice(0, MAX_SCOPES)) {
      if (variablesReference === 0 || found.size >= MAX_VARIABLES) continue
      const { variables = [] } = await client.request<DebugProtocol.VariablesResponse['body']>('variables', {
        variablesReference,
      })
      for (const variable of variables) {
        const isGroup = variable.value === '' && variable.variablesReference !== 0
        if (!isGroup && !found.has(variable.name)) found.set(variable.name, variable)
      }
    }
  } catch {
    // The others are worth showing.
  }
  return [...found.values()]
    .slice(0, MAX_VARIABLES)
    .map(({ name, value = '', type, variablesReference }) => ({
      name: visibleText(String(name)),
      value: visibleText(String(value).slice(0, MAX_VALUE)),
      type,
      variablesReference,
    }))
}
