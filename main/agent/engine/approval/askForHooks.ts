/*
 * Puts all hook commands of a folder on one card, in the user's language, and turns the answer
 * into true, false or null. A given answer also goes into the audit log; null leaves no entry
 * there.
 */
import { visibleText } from '../../../../shared/base/visibleText.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import { auditAppend } from '../../../services/log/audit.ts'
import type { Run } from '../run/run.ts'
import { askUser } from './ask.ts'

/** More than anybody reads before they agree. */
const MAX_CHARS = 8000

const QUESTION = {
  en: 'This folder wants to run commands of its own around the work of the agent. They run without asking, until the folder changes them:',
  ar: 'يريد هذا المجلد تشغيل أوامر خاصة به أثناء عمل الوكيل. تعمل دون سؤال إلى أن يغيّرها المجلد:',
}
const LEAVE = { en: 'Leave them out', ar: 'تجاهلها' }
const RUN = { en: 'Run them', ar: 'شغّلها' }

/** Whether the hooks that a folder has brought may run. Null when nobody has answered. */
export async function askForHooks(run: Run, commands: readonly string[]): Promise<boolean | null> {
  const listed = commands.join('\n')
  // Beyond 8000 characters no card is shown, and the caller gets the same null as for a card that
  // nobody answered.
  if (listed.length > MAX_CHARS) return null
  const [question, leave, start] = [QUESTION, LEAVE, RUN].map((text) => localize(text, run.settings.language))
  const decision = await askUser(run, {
    kind: 'question',
    title: 'Run the hooks of this folder?',
    detail: `${question}\n\n${visibleText(listed)}`,
    payload: { choices: [leave, start], allowText: false },
  })
  if (!decision) return null
  // A choice comes back as its localized label, so it is compared with the very `start` that was
  // put on the card.
  const isWanted = decision.action === 'allow' || decision.value === start
  auditAppend('permission', { kind: 'hooks', title: run.workspace, action: isWanted ? 'allow' : 'deny' })
  return isWanted
}
