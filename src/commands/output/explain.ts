/*
 * Checks the typed path, reads the file through the bridge, has the model explain it and shows the
 * answer in the conversation and the panel. What stops it before the reading starts is only a
 * notice; whatever fails later is also a reply, as the conversation already says that the file is
 * being read.
 */
import { clipText } from '../../../shared/base/text.ts'
import { errorTextOf } from '../../lib/errors.ts'
import type { AppStore } from '../../store/appStore.ts'
import { ask, bridge } from '../../store/bridge.ts'
import { workspaceOf } from '../../store/run/params.ts'
import { inLanguage } from '../../store/tell.ts'
import { inserted, reply, replyAndNotify, showPanel, wordsOf } from '../answer.ts'
import { typedPath, unquoted } from './typedPath.ts'

/**
 * `READ` limits the file text in the prompt, `SHOWN` the answer in the conversation. The panel
 * gets the answer whole.
 */
const READ = 24_000
const SHOWN = 12_000

/** Has a model explain a file in the user's language. */
export async function run(store: AppStore, argument: string): Promise<void> {
  const { session, workspace, notify, now } = store
  const t = wordsOf(store)
  const path = typedPath(workspaceOf(session, workspace), argument)
  if (!workspace || !path) return notify(t(workspace ? 'slash.explain.usage' : 'slash.test.noWorkspace'))
  if (!bridge.aiComplete) return notify(t('slash.explain.bridge'))

  reply(store, t('slash.explain.reading'), 'system-status')
  const fail = (error: unknown) =>
    replyAndNotify(store, t('slash.explain.failed', null, { error: errorTextOf(error) }))
  let content: string
  try {
    content = await ask('readFile', path)
  } catch (error) {
    return fail(error)
  }
  if (!content.trim()) return replyAndNotify(store, t('slash.explain.empty'))

  let answer: string
  try {
    const prompt = `Explain this file (${path}).\n\n${clipText(content, READ)}`
    // Trimmed, so that an answer of blanks alone counts as none and ends in the message below.
    answer = (await bridge.aiComplete(prompt, { system: inLanguage(now, TASK), maxTokens: 1200 })).trim()
  } catch (error) {
    // The kind of failure shows only in its text. `NO_API_KEY` matches whatever its case and leads
    // to the advice to choose a model; `Overloaded` doesn't, and is told as it is.
    const hasNoModel = /no_api_key|no_model|no provider|not configured/i.test(errorTextOf(error))
    return hasNoModel ? replyAndNotify(store, t('err.setup.noModel')) : fail(error)
  }
  if (!answer) return replyAndNotify(store, t('err.setup.noModel'))
  const title = t('slash.explain.title', null, { path: inserted(store, unquoted(argument)) })
  reply(store, `${title}\n\n${clipText(answer, SHOWN)}`)
  showPanel(store, { title, kind: 'explain', text: answer })
}

const TASK = {
  en: 'Explain this file clearly and concisely in English: what it does, its key parts, and how it fits into the project.',
  ar: 'اشرح هذا الملف باللغة العربية بوضوح وإيجاز: ماذا يفعل، أهم أجزائه، وكيف يرتبط بالمشروع.',
}
