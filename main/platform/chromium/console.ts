import { format } from 'node:util'
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts'
import type { ConsoleLine } from '../hidden/types.ts'
import type { ConsoleMessage } from '../types.ts'
import type { Session } from './cdp.ts'

/** What a page writes to its console, and what the browser adds to that: uncaught errors, failed requests. */
export function hearConsole(session: Session, hear: (line: ConsoleLine) => void): void {
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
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
