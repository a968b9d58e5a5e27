import { basename, extname } from 'node:path'
import type { ToolArgs, ToolContext } from '../toolkit/context.ts'
import { errLine } from '../toolkit/failures.ts'
import { PathEscapesWorkspace, resolveInWorkspace, writeTarget } from '../toolkit/paths.ts'

/* Where a tool that builds a whole document or picture writes it. Models have many names for that argument. */

export const BUILDER_PATH_KEYS =
  'path dest destination file filePath file_path filename file_name output outputPath out savePath target to'.split(
    ' ',
  )

const MISSING_PATH_FIX =
  'pass the destination as "path" (aliases: dest, file, filePath, output). Relative paths are resolved against the workspace; parent folders are created automatically.'

/** What another format takes the place of: "notes.md" becomes "notes.pdf", but "report.v2" becomes "report.v2.pdf". */
const REPLACED = ['', '.pdf', '.docx', '.xlsx', '.pptx', '.html', '.htm', '.md', '.csv', '.txt']

/** Marks that are copied along with a text, and that nobody sees. */
const COPIED_MARKS = /[\u200B\u200E\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/g

/** The first of these arguments that says something, as text; empty when none does. */
export function builderArg(args: ToolArgs, keys: readonly string[]): string {
  for (const key of keys) {
    const value = args[key]
    if (!['string', 'number', 'boolean'].includes(typeof value)) continue
    const text = String(value).replace(COPIED_MARKS, '').normalize('NFC').trim()
    if (text) return text
  }
  return ''
}

/**
 * The absolute path of a destination, or the tool's answer when there is none. Outside the workspace the user is asked
 * for the place itself.
 */
export async function resolveBuilderWritePath(
  raw: string,
  ctx: ToolContext,
  tool: string,
  extension = '',
): Promise<{ ok: true; path: string } | { ok: false; output: string }> {
  const failed = (output: string) => ({ ok: false, output }) as const
  if (raw.trim() === '') return failed(`${tool}: missing destination. Fix: ${MISSING_PATH_FIX}`)
  const path = withExtension(resolveInWorkspace(raw, ctx), extension)
  try {
    return { ok: true, path: await writeTarget(path, ctx) }
  } catch (error) {
    if (!(error instanceof PathEscapesWorkspace))
      return failed(`${tool}: invalid destination "${raw}" (${errLine(error)}). Fix: ${MISSING_PATH_FIX}`)
  }
  if (ctx.denyHint) return failed(`Blocked: ${ctx.denyHint}`)
  const isAllowed = await ctx
    .approve({
      kind: 'escape',
      title: `Allow ${tool} to write outside the workspace`,
      detail: `${path}\nThis destination is outside ${ctx.workspace}. Approve to create the document there (parent folders are created automatically); deny to use a workspace-relative path instead.`,
      payload: { path },
      force: true,
    })
    .catch(() => false)
  if (isAllowed) return { ok: true, path }
  return failed(
    `${tool}: writing to "${path}" was not approved because it is outside the workspace. Fix: re-emit ONCE with a workspace-relative path such as "reports/${basename(path)}" (parent folders are created automatically), or ask the user to approve an outside-workspace write / enable fullAccess. Do not retry with a different argument shape — the path is the only issue.`,
  )
}

function withExtension(path: string, extension: string): string {
  const present = extname(path)
  if (extension === '' || present.toLowerCase() === extension) return path
  return REPLACED.includes(present.toLowerCase())
    ? path.slice(0, path.length - present.length) + extension
    : path + extension
}
