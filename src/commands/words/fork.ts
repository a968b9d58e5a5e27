import type { AppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { tell } from '../../store/tell.ts'

/** Goes on in a copy of the conversation. */
export async function run({ session, saveSessionNow, openSession, notify, now }: AppStore): Promise<void> {
  if (!session?.messages.length) return tell(now, 'Nothing to fork yet', 'لا يوجد ما يُشعَّب بعد')
  // The copy is made of what is on the disk.
  await saveSessionNow()
  try {
    const answer = await ask('sessionFork', session.id)
    if (!answer.ok && answer.error) return notify(answer.error)
    if (answer.ok) {
      await openSession(answer.sessionId)
      return tell(now, 'Session forked', 'تم تشعيب الجلسة')
    }
  } catch {}
  tell(now, 'Fork failed', 'تعذّر التشعيب')
}
