import { useMemo } from 'react'
import type { SessionMeta } from '../../../../shared/session.ts'
import { type Loaded, useLoad } from '../../../hooks/useLoad.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'

const ALL = 5000

/**
 * Every saved conversation, the one that was changed last first. The store has the newest, and keeps them up to date;
 * they are there at once, and the older ones join them.
 */
export function useSessions(): Loaded<SessionMeta[]> {
  const newest = useAppStore((s) => s.sessions)
  const all = useLoad(() => ask('listSessions', ALL), [])
  const data = useMemo(() => {
    if (newest.length === 0 && !all.data) return null
    const known = new Set(newest.map(({ id }) => id))
    const older = (all.data ?? []).filter(({ id }) => !known.has(id))
    return [...newest, ...older].sort((one, other) => other.updatedAt - one.updatedAt)
  }, [newest, all.data])
  return { ...all, data }
}
