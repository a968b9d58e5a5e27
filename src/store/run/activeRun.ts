import type { ActiveRunRecord } from '../state.ts'

const KEY = 'vavedi.active-run-v12'
/** A younger record may belong to a run that is just ending. */
const OFFERED_AFTER_MS = 8000

/** Remembers the run that has begun, for the case that the page doesn't live to see its end. */
export function writeActiveRun(run: Omit<ActiveRunRecord, 'at'>): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...run, at: Date.now() } satisfies ActiveRunRecord))
  } catch {
    // Without storage there is nothing to resume; the run itself needs none.
  }
}

export function clearActiveRun(): void {
  try {
    localStorage.removeItem(KEY)
  } catch {}
}

/** A run that began in an earlier life of the page and never ended there. */
export function readActiveRun(): ActiveRunRecord | null {
  try {
    const run = JSON.parse(localStorage.getItem(KEY) ?? 'null') as ActiveRunRecord | null
    return run?.task && run.at && Date.now() - run.at > OFFERED_AFTER_MS ? run : null
  } catch {
    return null
  }
}
