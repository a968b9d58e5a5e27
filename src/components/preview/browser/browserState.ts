import { isRecord } from '../../../../shared/base/isRecord.ts'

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
  ms: number | null
  url: string
  errorText: string
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

export function readState(answer: unknown): BrowserState {
  const { open, url, title, lastShot } = isRecord(answer) ? answer : {}
  return { isRunning: open === true, url: textOf(url), title: textOf(title), lastShot: textOf(lastShot) }
}

export const readTabs = (answer: unknown): BrowserTab[] =>
  recordsOf(answer).map(({ id, url, title, active }) => ({
    id: String(id),
    url: textOf(url),
    title: textOf(title),
    isActive: active === true,
  }))

export function readNetwork(answer: unknown): { url: string; requests: BrowserRequest[] } {
  const { url, entries } = isRecord(answer) ? answer : {}
  return {
    url: textOf(url),
    requests: recordsOf(entries).map(({ method, status, ms, url: address, errorText }) => ({
      method: textOf(method),
      status: textOf(status),
      ms: typeof ms === 'number' ? ms : null,
      url: textOf(address),
      errorText: textOf(errorText),
    })),
  }
}
