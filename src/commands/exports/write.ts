import { sessionMarkdown } from '../../../shared/sessionMarkdown.ts'
import { download } from '../../lib/download.ts'
import { joinWorkspacePath } from '../../lib/paths.ts'
import type { AppStore } from '../../store/appStore.ts'
import { bridgeProbe } from '../../store/bridge.ts'
import { tell } from '../../store/tell.ts'
import { inserted, wordsOf } from '../answer.ts'
import { sharePage } from './sharePage.ts'

/** Saves the conversation as a text. A second one on the same day takes the first one's place. */
export async function markdown(store: AppStore): Promise<void> {
  const { session, workspace, now } = store
  if (!session) return
  if (!workspace) return tell(now, 'Open a folder first', 'افتح مجلداً أولاً')
  const exportedAt = Date.now()
  const name = `session-${new Date(exportedAt).toISOString().slice(0, 10)}.md`
  await save(store, 'export', name, sessionMarkdown(session, { untitled: 'VAVEDI session', exportedAt }))
}

/** Saves the conversation as a page that anybody can read. */
export async function page(store: AppStore): Promise<void> {
  const { session, settings, proof, sessionUsage } = store
  if (!session) return
  const exportedAt = Date.now()
  const stamp = new Date(exportedAt).toISOString().replace(/[:.]/g, '-').slice(0, 19)
  const text = sharePage(session, { language: settings.language, proof, usage: sessionUsage, exportedAt })
  await save(store, 'share', `session-${stamp}.html`, text)
}

const TYPES = { export: 'text/markdown', share: 'text/html' }

/** Into the workspace. What can't be written there goes to the downloads: no export is lost. */
async function save(store: AppStore, kind: keyof typeof TYPES, name: string, text: string): Promise<void> {
  const { workspace, now } = store
  const t = wordsOf(store)
  const path = joinWorkspacePath(workspace, '.varova', kind, name)
  if (workspace && (await bridgeProbe('writeFile', path, text)).called)
    return now().notify(t(`slash.${kind}.written`, null, { path: inserted(store, path) }))
  download(name, text, TYPES[kind])
  now().notify(t(`slash.${kind}.downloaded`))
}
