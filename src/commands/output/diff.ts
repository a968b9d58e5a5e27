import { clipText, fenced } from '../../../shared/base/text.ts'
import type { AppStore } from '../../store/appStore.ts'
import { ask, bridgeCall } from '../../store/bridge.ts'
import { workspaceOf } from '../../store/run/params.ts'
import { inLanguage } from '../../store/tell.ts'
import { inserted, isStillHere, reply, replyAndNotify, showPanel, wordsOf } from '../answer.ts'
import { unquoted } from './typedPath.ts'

const SHOWN = 8000

/** What is not committed yet, of one path or of everything: in the conversation, as a panel and in the diff viewer. */
export async function run(store: AppStore, argument: string): Promise<void> {
  const { session, workspace, notify, now } = store
  const t = wordsOf(store)
  if (!workspace) return notify(t('slash.test.noWorkspace'))
  const folder = workspaceOf(session, workspace)
  const path = unquoted(argument)
  const status = await bridgeCall('gitStatus', folder)
  if (!status?.isRepo) return notify(t('slash.diff.noRepo'))

  let patches: string[]
  try {
    const found = await ask('gitDiff', folder, ...(path ? [path] : []))
    patches = found.map(({ patch }) => patch).filter((patch) => patch.trim())
  } catch {
    return now().notify(t('slash.diff.failed'))
  }
  if (patches.length === 0) {
    // Git has no patch for a file that it does not track yet.
    const isAsked = (file: string) => !path || file === path || file.startsWith(`${path}/`)
    const files = status.changed.flatMap((change) => (isAsked(change.path) ? change.path : [])).join(', ')
    return replyAndNotify(
      store,
      files ? inLanguage(now, onlyNew(inserted(store, files))) : t('slash.diff.clean'),
    )
  }

  const patch = patches.join('\n')
  const n = Math.max(patches.length, patch.match(/^diff --(?:git|cc) /gm)?.length ?? 0)
  const title = path ? t('slash.diff.title', null, { path: inserted(store, path) }) : t('slash.diff.allTitle')
  reply(store, `${title}\n${fenced(clipText(patch, SHOWN), 'diff')}`, 'system-status')
  if (isStillHere(store))
    // The viewer shows marks of direction, as they might deceive: here there are none.
    now().setDiffView({
      title: `${t('slash.diff.title', null, { path: path || '(working tree)' })} · ${n}`,
      path,
      oldText: '',
      newText: '',
      patch,
    })
  const lines = patch.split('\n').length
  showPanel(store, { title, kind: 'diff', text: patch }, t('slash.diff.summary', null, { n, lines }))
}

const onlyNew = (files: string) => ({
  en: `Only new files so far: ${files}`,
  ar: `ملفات جديدة فقط حتى الآن: ${files}`,
})
