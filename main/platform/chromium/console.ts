import { format } from 'node:util'
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts'
import type { ConsoleLine } from '../hidden/types.ts'
import type { ConsoleMessage } from '../types.ts'
import type { Session } from './cdp.ts'

const SPAN_MS = 1000
/** In that time. Whoever hears more is busy with nothing else. */
const MAX_LINES = 500
/** A script that writes as many without a rest would soon hold up the whole program. */
const MAX_FLOOD = 5000

/** What a page writes to its console, and what the browser adds to that: uncaught errors, failed requests. */
export function hearConsole(session: Session, hear: (line: ConsoleLine) => void): void {
  let since = 0
  let inSpan = 0
  let inFlood = 0
  function isTooMuch(): boolean {
    const now = performance.now()
    if (now - since > SPAN_MS) {
      if (inSpan <= MAX_LINES) inFlood = 0
      since = now
      inSpan = 0
    }
    inSpan += 1
    inFlood += 1
    if (inFlood === MAX_FLOOD) {
      session.tell('Runtime.terminateExecution')
      const text = `Stopped a script that wrote ${MAX_FLOOD} lines without a rest.`
      hear({ kind: 'error:javascript', level: 'error', text, source: '', line: 0 })
    }
    return inSpan > MAX_LINES
  }

  // The next document has said nothing yet.
  session.on('Runtime.executionContextsCleared', () => {
    since = 0
    inSpan = 0
    inFlood = 0
  })
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    if (isTooMuch()) return
    const frame = stackTrace?.callFrames[0]
    hear({
      kind: type,
      level: type === 'error' || type === 'assert' ? 'error' : type === 'warning' ? 'warn' : 'info',
      text: format(...args.map(textOf)),
      source: frame?.url ?? '',
      line: (frame?.lineNumber ?? -1) + 1,
    })
  })
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    hear({
      kind: 'error:javascript',
      level: 'error',
      text: exception ? `${text} ${textOf(exception)}` : text,
      source: url ?? '',
      line: lineNumber + 1,
    })
  })
  session.on('Log.entryAdded', ({ entry: { level, source, text, url, lineNumber } }) => {
    hear({
      kind: `${level}:${source}`,
      level: LEVELS[level],
      text,
      source: url ?? '',
      line: (lineNumber ?? -1) + 1,
    })
  })
}

/** An object arrives as its description, such as "Array(3)". */
const textOf = ({ type, subtype, value, description, unserializableValue }: Protocol.Runtime.RemoteObject) =>
  value ?? description ?? unserializableValue ?? subtype ?? type

const LEVELS: Record<Protocol.Log.LogEntry['level'], ConsoleMessage['level']> = {
  error: 'error',
  warning: 'warn',
  info: 'info',
  verbose: 'info',
}
