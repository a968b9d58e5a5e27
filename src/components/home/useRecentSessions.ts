import { useMemo } from 'react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useAppStore } from '../../store/appStore.ts'

/** The six that were changed last, newest first. */
export function useRecentSessions(): SessionMeta[] {
  const sessions = useAppStore((s) => s.sessions)
  return useMemo(() => sessions.toSorted((a, b) => b.updatedAt - a.updatedAt).slice(0, 6), [sessions])
}
