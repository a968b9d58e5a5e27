/*
 * Asks the bridge for a commit message, keeps it in the store as a suggestion and shows it in the
 * conversation. An answer without a message becomes a reply, while a call that throws becomes a
 * short notice.
 */
import { fenced } from '../../../shared/base/text.ts'
import type { AppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { workspaceOf } from '../../store/run/params.ts'
import { inLanguage, tell } from '../../store/tell.ts'
import { reply } from '../answer.ts'

/** Proposes a message for the commit, and hands it to the source control. */
export async function run(store: AppStore): Promise<void> {
  const { session, workspace, appendTyped, change, now } = store
  appendTyped('/commit')
  try {
    const answer = await ask('gitCommitMessage', workspaceOf(session, workspace))
    // A successful answer with an empty message means there is nothing to commit. A refused one
    // shows its own error text if it has any.
    if (!answer.ok || !answer.message)
      return reply(store, (!answer.ok && answer.error) || inLanguage(now, NOTHING), 'system-status')
    const { message: text } = answer
    // The number rises with each suggestion (none, 1, 2), so a repeated text still counts as a new
    // one.
    change(({ commitSuggestion }) => ({ commitSuggestion: { text, seq: (commitSuggestion?.seq ?? 0) + 1 } }))
    reply(store, [inLanguage(now, PROPOSED), fenced(text), inLanguage(now, NEXT)].join('\n'))
  } catch {
    tell(now, 'Could not generate a commit message', 'تعذّر توليد رسالة الإيداع')
  }
}

const NOTHING = { en: 'No changes to commit.', ar: 'لا توجد تغييرات لإيداعها.' }
const PROPOSED = { en: 'Suggested commit message:', ar: 'رسالة إيداع مقترحة:' }
const NEXT = {
  en: 'Review it in the Source control panel, then commit.',
  ar: 'راجعها من لوحة التحكم بالمصدر ثم أودِع.',
}
