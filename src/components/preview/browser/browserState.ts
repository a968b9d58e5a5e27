/*
 * Turns untyped answers about the browser into values of a fixed shape, so the components can draw
 * them without checks. An answer of the wrong shape yields a stopped browser or an empty list, and
 * a flag counts only when it is exactly true.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { textIn } from '../../../../shared/base/text.ts'

/** What the main half answers about the agent's browser, made sure of: pages have a say in these texts. */
export interface BrowserState {
  isRunning: boolean
  url: string
  title: string
  /** A picture as a `data:` address; empty without one. */
  lastShot: string
}

export interface BrowserTab {
  id: string
  url: string
  title: string
  isActive: boolean
}

export interface BrowserRequest {
  method: string
  status: string
  /**
   * Null when the answer held no number, which is not the same as 0.
   */
  ms: number | null
  url: string
  errorText: string
}

/**
 * Entries that are no records are dropped and the others keep their order. A value that is no
 * array, such as 'none', gives an empty list.
 */
const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

export function readState(answer: unknown): BrowserState {
  // Anything but a record is read as {}, so the fields below fall back to their defaults.
  const { open, url, title, lastShot } = isRecord(answer) ? answer : {}
  return { isRunning: open === true, url: textIn(url), title: textIn(title), lastShot: textIn(lastShot) }
}

export const readTabs = (answer: unknown): BrowserTab[] =>
  recordsOf(answer).map(({ id, url, title, active }) => ({
    id: String(id),
    url: textIn(url),
    title: textIn(title),
    isActive: active === true,
  }))

export function readNetwork(answer: unknown): { url: string; requests: BrowserRequest[] } {
  const { url, entries } = isRecord(answer) ? answer : {}
  return {
    url: textIn(url),
    requests: recordsOf(entries).map(({ method, status, ms, url: address, errorText }) => ({
      method: textIn(method),
      status: textIn(status),
      ms: typeof ms === 'number' ? ms : null,
      url: textIn(address),
      errorText: textIn(errorText),
    })),
  }
}
