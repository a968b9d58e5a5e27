import { useMemo } from 'react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useAppStore } from '../../store/appStore.ts'

/** The conversations about the open folder, the one that was changed last first. */
export function useWorkspaceSessions(): SessionMeta[] {
  const sessions = useAppStore((s) => s.sessions)
  const workspace = useAppStore((s) => s.workspace)
  return useMemo(
    () =>
      sessions.filter((session) => session.workspace === workspace).sort((a, b) => b.updatedAt - a.updatedAt),
    [sessions, workspace],
  )
}
