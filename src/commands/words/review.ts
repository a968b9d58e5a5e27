/*
 * Has the bridge review the uncommitted changes of the conversation's folder and replies with the
 * text. The typed word is added before the wait, so it stands above its answer.
 */
import type { AppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { workspaceOf } from '../../store/run/params.ts'
import { inLanguage } from '../../store/tell.ts'
import { reply } from '../answer.ts'

/** A model's view of all that is not committed yet, as a text in the conversation. */
export async function run(store: AppStore): Promise<void> {
  const { session, workspace, appendTyped, now } = store
  appendTyped('/review')
  try {
    const answer = await ask('gitReview', workspaceOf(session, workspace))
    // An empty review would leave a blank reply, so a fixed sentence takes its place.
    reply(store, (answer.ok ? answer.review : answer.error) || inLanguage(now, NO_NOTES), 'review')
  } catch {
    reply(store, inLanguage(now, FAILED), 'review')
  }
}

const NO_NOTES = { en: 'No review notes.', ar: 'لا توجد ملاحظات مراجعة.' }
/**
 * For a call that throws; an answer that reports a failure brings its own text.
 */
const FAILED = {
  en: 'Change review failed — make sure this is a git repo and a provider key is set.',
  ar: 'فشلت مراجعة التغييرات — تأكد أن المستودع git وسجّل الدخول للمزود.',
}
