/*
 * Opens files, folders and web addresses on the desktop, or shows an item in the file manager.
 * Opening first separates addresses from paths, then classifies a path as program or not, because
 * a program needs launch approval before the desktop receives it. Showing an item runs nothing, so
 * it only checks that the path exists.
 */
import { realpath, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolOutcome } from '../../toolkit/context.ts'
import { pathResolveNote, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveLaunch } from './launch.ts'
import { onDesktop } from './onDesktop.ts'

/** Opened, these run something instead of being shown. */
const STARTS =
  /^\.(?:exe|com|bat|cmd|msi|msix|appx|appinstaller|scr|pif|cpl|lnk|url|ps1|psm1|vbs|vbe|js|jse|wsf|wsh|hta|reg|jar|jnlp|app|command|tool|workflow|action|scpt|applescript|pkg|desktop|appimage|run|sh|bash|zsh|csh|fish|py|pyw|pl|rb)$/i

export const openPath = onDesktop('Opening files is', async (desktop, args, ctx) => {
  const asked = asString(args.path).trim()
  if (asked === '') return fail('Missing required parameter: path')
  // A scheme needs at least two characters before the colon, so the drive in "C:\notes" is read as
  // part of a path and not as an address.
  const scheme = /^([a-z][a-z\d+.-]+):/i.exec(asked)?.[1]?.toLowerCase()
  if (scheme) {
    // Other schemes, "file:" among them, are refused, as the desktop could hand them to some other
    // program.
    if (!/^https?$/.test(scheme) || !URL.canParse(asked))
      return fail(`open_path: only files, folders and http(s) addresses can be opened, not "${scheme}:".`)
    return answer(await desktop.openPath(new URL(asked).href), `Opened in the browser: ${asked}`)
  }
  const path = resolveInWorkspace(asked, ctx)
  const kind = await kindOf(path)
  if (kind === null) return fail(`open_path: not found: ${path}${pathResolveNote(asked, path, ctx)}`)
  // Approval must come before the desktop call, because opening such a file already starts it.
  if (kind === 'program' && !(await approveLaunch(path, ctx))) return denied(ctx)
  return answer(await desktop.openPath(path), `Opened: ${path}`)
})

export const revealInFolder = onDesktop('The file manager is', async (desktop, args, ctx) => {
  const path = resolveInWorkspace(args.path, ctx)
  if (path === '') return fail('Missing required parameter: path')
  if (!(await stat(path).catch(() => null)))
    return fail(`reveal_in_folder: not found: ${path}${pathResolveNote(args.path, path, ctx)}`)
  const shown = await desktop.revealInFolder(path)
  return shown.ok ? ok(`Shown in the file manager: ${path}`) : fail(`reveal_in_folder: ${shown.error}`)
})

const answer = (opened: { ok: true } | { ok: false; error: string }, done: string): ToolOutcome =>
  opened.ok ? ok(done) : fail(`open_path: ${opened.error}`)

/** A link is what it leads to, and its own name counts too: the desktop may go by either. */
async function kindOf(path: string): Promise<'program' | 'other' | null> {
  const found = await stat(path).catch(() => null)
  // Null stands for a path that cannot be examined, including a link whose target is gone.
  if (!found) return null
  // A link named notes.txt that leads to run.sh counts as a program through its second name.
  const names = [path, await realpath(path)]
  // Any one of the three execute bits is enough: mode 0o755 qualifies, 0o644 does not. Folders
  // carry these bits for another purpose, hence the file test. On Windows the ending alone
  // decides, and endings count for folders too, since a macOS .app is one.
  const canRun = found.isFile() && process.platform !== 'win32' && (found.mode & 0o111) !== 0
  return canRun || names.some((name) => STARTS.test(extname(name))) ? 'program' : 'other'
}
