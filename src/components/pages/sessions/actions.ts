import { ArrowUpRight, Copy, Download, GitFork, type LucideIcon, PencilLine, Trash2 } from 'lucide-react'
import type { SessionMeta } from '../../../../shared/session.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { download, inFileName } from '../../../lib/download.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCall } from '../../../store/bridge.ts'
import { showSession } from '../../../store/conversation/showSession.ts'
import { CONFIRM_DELETE } from './texts.ts'

export interface SessionAction {
  label: string
  icon: LucideIcon
  /** Gives back what there is to say when it has worked. */
  run: (session: SessionMeta, page: ActionPage) => Promise<Text | undefined>
}

/** What an action needs of the page. */
interface ActionPage {
  text: (text: Text) => string
  /** Shows the field for another title. */
  rename: (id: string) => void
}

/** What can be done with a conversation, in the order of its buttons. */
export const SESSION_ACTIONS: readonly SessionAction[] = [
  { label: 'sess.fork', icon: GitFork, run: fork },
  { label: 'sess.export', icon: Download, run: exportMarkdown },
  { label: 'sess.recap', icon: Copy, run: copyRecap },
  { label: 'sess.open', icon: ArrowUpRight, run: open },
  { label: 'ws.rename', icon: PencilLine, run: rename },
  { label: 'ws.delete', icon: Trash2, run: remove },
]

/** Gives any conversation another title. False when it is no longer there. */
export async function renameRecord(id: string, title: string): Promise<boolean> {
  const { session, renameSession, saveSessionNow } = useAppStore.getState()
  if (session?.id === id) {
    renameSession(id, title)
    await saveSessionNow()
    return true
  }
  const record = await ask('loadSession', id)
  if (!record) return false
  await ask('saveSession', { ...record, title, updatedAt: Date.now() })
  await refresh()
  return true
}

async function open({ id }: SessionMeta): Promise<undefined> {
  await showSession(id)
}

async function rename({ id }: SessionMeta, page: ActionPage): Promise<undefined> {
  page.rename(id)
}

async function fork({ id }: SessionMeta): Promise<Text> {
  await saveIfOpen(id)
  const answer = await ask('sessionFork', id)
  if (!answer.ok) throw new Error(answer.error)
  await refresh()
  return 'sess.forked'
}

async function exportMarkdown({ id, title }: SessionMeta): Promise<Text> {
  await saveIfOpen(id)
  const answer = await ask('sessionExport', id)
  if (!answer.ok) throw new Error(answer.error)
  download(`${inFileName(title || 'session')}.md`, answer.markdown, 'text/markdown')
  return 'sess.exported'
}

async function copyRecap({ id }: SessionMeta, { text }: ActionPage): Promise<Text> {
  await saveIfOpen(id)
  const answer = await ask('agentRecap', id)
  if (!answer.ok || !answer.markdown) throw new Error(text('sess.recap.failed'))
  if (await copyText(answer.markdown)) return 'sess.recap.copied'
  const beginning = answer.markdown.slice(0, 140)
  return { en: beginning, ar: beginning }
}

async function remove({ id, title }: SessionMeta, { text }: ActionPage): Promise<undefined> {
  // As a function, or a "$&" in the title would mean something.
  const question = text(CONFIRM_DELETE).replace('{title}', () => title || id)
  if (confirmed(question)) await useAppStore.getState().deleteSession(id)
}

/** The main half reads the conversation from the disk. */
async function saveIfOpen(id: string): Promise<void> {
  const { session, saveSessionNow } = useAppStore.getState()
  if (session?.id === id) await saveSessionNow()
}

async function refresh(): Promise<void> {
  const sessions = await bridgeCall('listSessions')
  if (sessions) useAppStore.setState({ sessions })
}
