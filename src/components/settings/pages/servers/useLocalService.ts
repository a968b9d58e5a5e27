import { useRef, useState } from 'react'
import { usePoll } from '../../../../hooks/usePoll.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import { showToast } from '../../../../lib/toasts.ts'
import { useAppStore } from '../../../../store/appStore.ts'

const POLL_MS = 3000

interface LocalService<Status, Patch> {
  /** Null until the first answer. */
  status: Status | null
  /** Why there is no newer one. */
  error: string | null
  busy: boolean
  /** What the service has made of it; null when it could not be told, which the user then knows. */
  change(patch: Patch): Promise<Status | null>
}

/** A server of ours: how it does, and its changes, one after another. */
export function useLocalService<Status, Patch>(
  get: () => Promise<Status>,
  set: (patch: Patch) => Promise<Status>,
  failed: (reason: string) => string = (reason) => reason,
): LocalService<Status, Patch> {
  // The answer to a change is as good as one to a question, and drops those that are older.
  const answer = useRef<Status | null>(null)
  const { data, error, reload } = usePoll(async () => {
    const latest = answer.current
    answer.current = null
    return latest ?? (await get())
  }, POLL_MS)

  const turn = useRef<Promise<unknown>>(Promise.resolve())
  const [waiting, setWaiting] = useState(0)

  async function send(patch: Patch): Promise<Status | null> {
    try {
      answer.current = await set(patch)
      return answer.current
    } catch (reason) {
      showToast({ severity: 'error', title: failed(errorTextOf(reason) || String(reason)) })
      return null
    } finally {
      reload()
      // Refused or not: the switch shows what is stored.
      const { reloadSettings } = useAppStore.getState()
      await reloadSettings().catch(() => {})
    }
  }

  return {
    status: data,
    error,
    busy: waiting > 0,
    async change(patch) {
      setWaiting((count) => count + 1)
      const sent = turn.current.then(() => send(patch))
      turn.current = sent
      const status = await sent
      setWaiting((count) => count - 1)
      return status
    },
  }
}
