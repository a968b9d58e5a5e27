import { useState } from 'react'
import { errorTextOf } from '../lib/errors.ts'
import { showToast } from '../lib/toasts.ts'

export interface Actions {
  /** The action under way. */
  busy: string | null
  /** Runs it. A toast says `done` when it has worked, else why it has not. */
  run(key: string, action: () => Promise<unknown>, done?: string): Promise<void>
}

/** What the buttons of a page do, with the key of the one that is busy. */
export function useActions(): Actions {
  const [busy, setBusy] = useState<string | null>(null)
  return {
    busy,
    async run(key, action, done) {
      setBusy(key)
      try {
        await action()
        if (done) showToast({ severity: 'success', title: done })
      } catch (error) {
        showToast({ severity: 'error', title: errorTextOf(error) || String(error) })
      } finally {
        // Another action may have begun meanwhile.
        setBusy((current) => (current === key ? null : current))
      }
    },
  }
}
