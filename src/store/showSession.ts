import { sendWindowEvent } from '../lib/windowEvents.ts'
import { useAppStore } from './appStore.ts'

/** Opens a conversation, while the chat says that it is being read. */
export async function showSession(id: string): Promise<void> {
  sendWindowEvent('varova:session-loading')
  try {
    await useAppStore.getState().openSession(id)
  } finally {
    sendWindowEvent('varova:session-loaded')
  }
}
