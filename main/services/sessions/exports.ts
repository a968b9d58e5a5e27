/*
 * Exports a stored session to a file, as Markdown or as an HTML page. Both ways load the session,
 * settle on a path, render the text and hand it to `replaceFile`; a missing session or a thrown
 * error comes back as a reply with `ok: false` instead of a rejection. Markdown goes straight to
 * the exports folder, while HTML goes there just when no window exists to ask the user in.
 */
import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import { sessionMarkdown } from '../../../shared/sessionMarkdown.ts'
import { platform } from '../../platform/index.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { renderSessionHtml } from './html.ts'
import { load } from './store.ts'

/**
 * `as const` keeps `ok` the literal false, which lets the callers tell the replies apart by type.
 */
const NOT_FOUND = { ok: false, error: 'SESSION_NOT_FOUND' } as const

/** Writes a conversation as Markdown into the program's own folder of exports. */
export async function exportSessionMarkdown(id: string): Promise<Reply<{ path: string; markdown: string }>> {
  try {
    const session = await load(id)
    if (!session) return NOT_FOUND
    const markdown = sessionMarkdown(session, { untitled: 'Untitled' })
    // Two exports within a second don't meet.
    const name = `${slugify(session.title)}-${stamp()}-${randomUUID().slice(0, 6)}.md`
    const path = join(await exportsFolder(), name)
    await replaceFile(path, markdown)
    return { ok: true, path, markdown }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Writes a conversation as a page, to the place that the user chooses. */
export async function exportSessionHtml(
  id: string,
): Promise<Reply<{ path: string }> | { ok: false; canceled: true }> {
  try {
    const session = await load(id)
    if (!session) return NOT_FOUND
    // Asked before the page is rendered, so a cancel costs no work and writes nothing.
    const path = await chosenPath(`varova-session-${stamp()}.html`)
    if (!path) return { ok: false, canceled: true }
    await replaceFile(path, renderSessionHtml(session, Date.now()))
    return { ok: true, path }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Null when the user thinks better of it. */
async function chosenPath(name: string): Promise<string | null> {
  if (!platform().window()) return join(await exportsFolder(), name)
  const suggested = join(platform().paths.downloads(), name)
  return platform().saveFile('Export session as HTML', suggested, [{ name: 'HTML', extensions: ['html'] }])
}

async function exportsFolder(): Promise<string> {
  const folder = join(platform().paths.userData(), 'exports')
  // With `recursive`, a folder that already exists is no error, so this can run before each
  // export.
  await mkdir(folder, { recursive: true })
  return folder
}

/**
 * "Fix: Login / OAuth!!" becomes "fix-login-oauth": each run of other characters turns into one
 * hyphen, and those at the ends are dropped. At most 40 characters remain, and 'session' stands in
 * when nothing does.
 */
export const slugify = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 40) || 'session'

/** The local time as it stands in a file's name, such as "20260503-093000". */
function stamp(): string {
  // Read once for all the parts, so that date and time cannot fall on two sides of midnight.
  const now = new Date()
  const two = (part: number) => String(part).padStart(2, '0')
  const day = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())]
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(two)
  return `${day.join('')}-${time.join('')}`
}
