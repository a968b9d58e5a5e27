import { bridgeCallOr } from '../store/bridge.ts'

/** As the program's log counts them. */
const ERROR_LEVEL = 3

/** Writes a failure of the page into the program's log. */
export function logPageError(place: string, error: unknown): void {
  const text = error instanceof Error ? error.stack || error.message : String(error)
  void bridgeCallOr('log', false, ERROR_LEVEL, `${place}: ${text}`)
}
