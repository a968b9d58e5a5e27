import { useMemo } from 'react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useAppStore } from '../../store/appStore.ts'

/** All conversations, the one that was changed last first. */
export function useRecentSessions(): SessionMeta[] {
  const sessions = useAppStore((s) => s.sessions)
  return useMemo(() => sessions.toSorted((a, b) => b.updatedAt - a.updatedAt), [sessions])
}
