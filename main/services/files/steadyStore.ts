import { messageOf } from '../../../shared/base/messageOf.ts'
import { logLine } from '../log/log.ts'
import type { JsonStore } from './jsonStore.ts'

/** A store whose changes hold for as long as the program runs, also while the disk refuses them. */
export interface SteadyStore<T> {
  read(): T
  /** Whether the change is on the disk. The next one that gets there takes along those that did not. */
  change(step: (record: T) => T): boolean
}

export function steadyStore<T>(store: JsonStore<T>): SteadyStore<T> {
  // Kept as steps, not as a record: the file may hold more than we could read when it failed.
  let waiting: ((record: T) => T)[] = []
  const withWaiting = (record: T) => waiting.reduce((made, step) => step(made), record)
  return {
    read: () => withWaiting(store.read()),
    change(step) {
      waiting.push(step)
      try {
        store.change(withWaiting)
        waiting = []
        return true
      } catch (error) {
        logLine('warn', 'store', `a change could not be written: ${messageOf(error)}`)
        return false
      }
    },
  }
}
