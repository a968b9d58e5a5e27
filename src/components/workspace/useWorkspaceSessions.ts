import { useMemo } from 'react'
import type { SessionMeta } from '../../../shared/session.ts'
import { sendWindowEvent } from '../../lib/windowEvents.ts'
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

/** Opens a conversation, while the chat says that it is being read. */
export async function showSession(id: string): Promise<void> {
  sendWindowEvent('varova:session-loading')
  try {
    await useAppStore.getState().openSession(id)
  } finally {
    sendWindowEvent('varova:session-loaded')
  }
}
