import type { ServerResponse } from 'node:http'
import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { openStreamClients } from '../../services/net/streamClients.ts'
import { watchRuns } from '../runs/liveRuns.ts'
import { isForPhones } from './mirror.ts'

/* What the runs say, in short, for whoever follows them live with a phone's token. */

const MAX_OUTPUT = 600

const frame = (payload: object): string => `data: ${JSON.stringify(payload)}\n\n`

const clients = openStreamClients(frame({ t: 'hb' }))
let stopWatching: (() => void) | null = null

export function streamTo(response: ServerResponse): void {
  // First, since it begins with what the runs at work have said already.
  stopWatching ??= watchRuns({
    heard(run, event) {
      if (isForPhones(run)) clients.write(frame({ t: 'event', event: compactEvent(event, Date.now()) }))
    },
    began: tellOfChange,
    ended: tellOfChange,
  })
  response.writeHead(200, {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    connection: 'keep-alive',
  })
  response.write(frame({ t: 'hello' }))
  clients.add(response)
}

/** The state is another, and no event says so. */
export function tellOfChange(): void {
  clients.write(frame({ t: 'state' }))
}

export function endStreams(): void {
  stopWatching?.()
  stopWatching = null
  clients.end()
}

const TOLD: { [T in AgentEvent['type']]?: (event: EventOf<T>) => object } = {
  text_delta: ({ text }) => ({ text }),
  think_delta: ({ text }) => ({ text }),
  tool_start: ({ name, toolCallId }) => ({ name, toolCallId }),
  tool_result: ({ toolCallId, ok, output }) => ({ toolCallId, ok, output: output.slice(0, MAX_OUTPUT) }),
  approval_request: ({ requestId, title, kind }) => ({ requestId, title, kind }),
}

function compactEvent(event: AgentEvent, at: number): object {
  const tell = TOLD[event.type] as ((event: AgentEvent) => object) | undefined
  return { type: event.type, at, ...tell?.(event) }
}
