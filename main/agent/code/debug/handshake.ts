/*
 * Takes a debug adapter from its start to a running program. `reach` repeats the connection until
 * the adapter listens, `launchOf` builds the request that fits the kind of program, and
 * `shakeHands` sends the opening requests in their required order. It needs the connected client
 * that `reach` leaves behind.
 */
import { basename } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DebugProtocol } from '@vscode/debugprotocol'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { Peer } from '../../rpc/peer.ts'
import type { DapClient } from './client.ts'
import type { DebugKind } from './evidence.ts'

const PORT_WAIT_MS = 20_000
const RETRY_MS = 250
const CONFIGURE_MS = 10_000

export interface Breakpoint {
  file: string
  /**
   * Counted from 1, as `initialize` announces.
   */
  line: number
  condition?: string
}

/** An adapter listens a moment after its start. The connection that it takes first must stay: it is deaf to a second. */
export async function reach(client: DapClient, port: number, peer: Peer): Promise<void> {
  // Looked at only after a failed attempt, so an attempt under way may run past it.
  const deadline = Date.now() + PORT_WAIT_MS
  let hasEnded = false
  void peer.ended.then(() => {
    hasEnded = true
  })
  while (true) {
    try {
      // The `await` matters: without it a refused connection would leave the function instead of
      // reaching the `catch` that tries again.
      return await client.connect(port)
    } catch {
      if (hasEnded) throw new Error(`debug adapter ended before it opened port 127.0.0.1:${port}`)
      if (Date.now() > deadline)
        throw new Error(`debug adapter did not open port 127.0.0.1:${port} within ${PORT_WAIT_MS}ms`)
      await sleep(RETRY_MS)
    }
  }
}

interface Launch {
  command: 'launch' | 'attach'
  adapterID: DebugKind
  args: object
}

export function launchOf(
  kind: DebugKind,
  { program, args, cwd, port }: { program: string; args: string[]; cwd: string; port: number },
): Launch {
  // The Python program is already started under debugpy and waits for a client, so it is attached
  // to, and `program`, `args` and `cwd` go unused. For Node.js the adapter starts the program
  // itself.
  if (kind === 'python') {
    const connection = { connect: { host: '127.0.0.1', port }, justMyCode: false }
    return { command: 'attach', adapterID: kind, args: connection }
  }
  const launch = {
    type: 'pwa-node',
    request: 'launch',
    name: 'Varova debug',
    program: withSlashes(program),
    args,
    cwd: withSlashes(cwd),
    stopOnEntry: true,
    console: 'internalConsole',
    internalConsoleOptions: 'neverOpen',
    skipFiles: [],
  }
  return { command: 'launch', adapterID: kind, args: launch }
}

/**
 * From the first word to the running program; the breakpoints that were not taken come back. The program only runs
 * once it is configured, so its launch is answered last.
 */
export async function shakeHands(
  client: DapClient,
  breakpoints: Breakpoint[],
  launch: Launch,
): Promise<string[]> {
  // Listened for before the first request, since the event may come close behind an answer.
  const initialized = new Promise((resolve) => client.on('initialized', resolve))
  await client.request('initialize', {
    adapterID: launch.adapterID,
    clientID: 'vscode',
    clientName: 'Visual Studio Code',
    locale: 'en',
    linesStartAt1: true,
    columnsStartAt1: true,
    pathFormat: 'path',
    supportsVariableType: true,
    supportsVariablePaging: true,
    supportsRunInTerminalRequest: true,
    supportsMemoryReferences: true,
    supportsProgressReporting: true,
    supportsInvalidatedEvent: true,
  })
  // Not awaited yet: the Node.js adapter answers only after `configurationDone`, so waiting here
  // would block both sides. The request's timeout runs from now and covers the breakpoints too.
  const launched = client.request(launch.command, launch.args)
  // Goes on when the adapter is ready for breakpoints, or fails at once when the launch is refused
  // before that.
  await Promise.race([initialized, launched])
  const errors: string[] = []
  for (const [file, ofFile] of byFile(breakpoints)) {
    const error = await setBreakpoints(client, file, ofFile)
    if (error) errors.push(`${basename(file)}: ${error}`)
  }
  await client.request('configurationDone', {}, CONFIGURE_MS)
  await launched
  return errors
}

/**
 * The protocol's `setBreakpoints` replaces all breakpoints of a file, so those of one file must
 * travel in one request.
 */
function byFile(breakpoints: Breakpoint[]): Map<string, Breakpoint[]> {
  const files = new Map<string, Breakpoint[]>()
  for (const each of breakpoints) files.set(each.file, [...(files.get(each.file) ?? []), each])
  return files
}

/** Why none of them was taken; null when all is well. */
async function setBreakpoints(client: DapClient, file: string, wanted: Breakpoint[]): Promise<string | null> {
  // A failure comes back as text, so one bad file does not keep the others from being set.
  try {
    const { breakpoints = [] } = await client.request<DebugProtocol.SetBreakpointsResponse['body']>(
      'setBreakpoints',
      {
        source: { path: withSlashes(file), name: basename(file) },
        breakpoints: wanted.map(({ line, condition }) => ({ line, condition })),
      },
    )
    const allRejected = breakpoints.length > 0 && breakpoints.every(({ verified }) => verified === false)
    return allRejected ? 'breakpoint rejected (line out of range?)' : null
  } catch (error) {
    return messageOf(error)
  }
}

const withSlashes = (path: string): string => path.replaceAll('\\', '/')
