import { errorTextOf } from '../../lib/errors.ts'
import { showToast } from '../../lib/toasts.ts'
import { sendWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../appStore.ts'

/** Opens a conversation, while the chat says that it is being read. Why one can't be opened is told. */
export async function showSession(id: string): Promise<void> {
  sendWindowEvent('varova:session-loading')
  try {
    await useAppStore.getState().openSession(id)
  } catch (error) {
    showToast({ severity: 'error', title: errorTextOf(error) || String(error) })
  } finally {
    sendWindowEvent('varova:session-loaded')
  }
}
