import type { BrowserRequestInfo } from '../../../shared/workspace/agentBrowser.ts'
import type { ConsoleLine, PageReports } from '../../platform/types.ts'

const CONSOLE_LINES = 500
const LINE_CHARS = 500
const REQUESTS = 300
const SHOWN_REQUESTS = 80
/** A picture that stands in its own address has megabytes. */
const ADDRESS_CHARS = 2000

interface NetworkLogEntry {
  id: string
  method: string
  url: string
  type?: string
  startTime: number
  status?: number
  endTime?: number
  bytes?: number
  errorText?: string
}

export interface RequestFilter {
  urlContains?: string
  limit?: number
}

/** What a page says and asks for, as far back as anybody wants to know. */
export interface PageLogs {
  reports: PageReports
  /** The last lines of the console. */
  consoleTail(count: number): string[]
  /** Marks this moment. The function that it returns gives the lines that have come since. */
  consoleFromNow(): () => string[]
  requestCount(): number
  requests(filter: RequestFilter): BrowserRequestInfo[]
  clearRequests(): void
}

export function keepLogs(): PageLogs {
  let lines: string[] = []
  /** Also those that had to make room. */
  let linesSeen = 0
  let log: NetworkLogEntry[] = []

  function addLine({ kind, text }: ConsoleLine): void {
    if (!text) return
    lines = [...lines, `[${kind}] ${text.slice(0, LINE_CHARS)}`].slice(-CONSOLE_LINES)
    linesSeen++
  }
  /** A redirect repeats the id, so the last one is meant. */
  function change(id: string, news: Partial<NetworkLogEntry>): void {
    const entry = log.findLast((one) => one.id === id)
    if (entry) Object.assign(entry, news)
  }

  return {
    reports: {
      console: addLine,
      request({ url, ...request }) {
        const entry = { ...request, url: url.slice(0, ADDRESS_CHARS), startTime: Date.now() }
        log = [...log, entry].slice(-REQUESTS)
      },
      response: ({ id, status, type }) => change(id, { status, ...(type && { type }) }),
      finished: ({ id, bytes }) => change(id, { endTime: Date.now(), bytes }),
      failed: ({ id, error }) => change(id, { endTime: Date.now(), errorText: error }),
    },
    consoleTail: (count) => lines.slice(-count),
    consoleFromNow() {
      const before = linesSeen
      return () => (linesSeen === before ? [] : lines.slice(before - linesSeen))
    },
    requestCount: () => log.length,
    requests({ urlContains = '', limit = SHOWN_REQUESTS }) {
      const shown = Math.min(REQUESTS, Math.max(1, Math.floor(limit)))
      return log
        .filter(({ url }) => url.includes(urlContains))
        .slice(-shown)
        .map(requestInfo)
    },
    clearRequests() {
      log = []
    },
  }
}

function requestInfo({ method, url, type, startTime, status, endTime, bytes, errorText }: NetworkLogEntry) {
  const info: BrowserRequestInfo = {
    method,
    status: status === undefined ? (errorText ? 'ERR' : '…') : String(status),
    url,
  }
  if (type) info.type = type
  if (endTime !== undefined) info.ms = endTime - startTime
  if (bytes) info.kb = Math.round(bytes / 1024)
  if (errorText) info.errorText = errorText
  return info
}

/** The requests as a model reads them. */
export function requestLines(requests: readonly BrowserRequestInfo[]): string {
  if (requests.length === 0) return 'No network requests logged yet (Network domain enables on navigation).'
  return requests
    .map(({ method, status, type = '', ms, kb, url, errorText }) => {
      const cost = `${ms === undefined ? '' : ` ${ms}ms`}${kb === undefined ? '' : ` ${kb}KB`}`
      return `${method} ${status} ${type}${cost}  ${url.slice(0, 200)}${errorText ? ` [${errorText}]` : ''}`
    })
    .join('\n')
}
