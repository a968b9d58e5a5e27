import type { ConsoleMessage } from '../types.ts'

export interface PageOptions {
  width: number
  height: number
  userAgent?: string
  /** False: the page's own scripts don't run; `evaluate` still does. */
  scripts?: boolean
  /** It can't leave the first address it was sent to. */
  stayPut?: boolean
}

/** In inches. */
export interface Margins {
  top: number
  bottom: number
  left: number
  right: number
}

export interface PrintOptions {
  background?: boolean
  landscape?: boolean
  /** The page may choose its paper. It is A4 otherwise. */
  cssPageSize?: boolean
  margins?: Margins
}

/**
 * A page that nobody sees. It has no permissions, downloads nothing, opens no windows, and its questions are answered
 * at once. A rejected call says why in words for a model; none outlives the page. A page that answers nothing any more
 * is closed by the call that has noticed.
 */
export interface HiddenPage {
  readonly closed: boolean
  /** Rejects with the browser's own code, such as "net::ERR_NAME_NOT_RESOLVED", when there is no page. */
  navigate(url: string, withinMs: number): Promise<{ timedOut: boolean }>
  /** Shows this markup instead of an address. */
  write(html: string): Promise<void>
  /** The script's value, awaited when it is a promise. */
  evaluate(script: string, withinMs?: number): Promise<unknown>
  /** As if typed, into whatever has the focus. */
  insertText(text: string): Promise<void>
  resize(width: number, height: number): Promise<void>
  /** What the viewport shows. */
  capture(format: 'png' | 'jpeg', withinMs?: number): Promise<Buffer>
  print(options: PrintOptions): Promise<Buffer>
  close(): void
}

/** A line of the page's console. */
export interface ConsoleLine extends ConsoleMessage {
  /** The method that the page has called, such as "log"; else how bad it is and who says so, as in "error:network". */
  kind: string
}

/** What a hidden page tells. Handed over at the opening, so that nothing early is missed. */
export interface PageReports {
  console?(line: ConsoleLine): void
  /** A redirect repeats the id. */
  request?(request: { id: string; method: string; url: string; type?: string }): void
  response?(response: {
    id: string
    status: number
    statusText: string
    mimeType: string
    type?: string
  }): void
  finished?(request: { id: string; bytes: number }): void
  failed?(request: { id: string; error: string }): void
  /** It shows another address, or another place of the same document. */
  moved?(url: string): void
  /** Closed, crashed, or ended with its browser. Comes once. */
  gone?(): void
}
