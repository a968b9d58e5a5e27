import { readdir } from 'node:fs/promises'
import { basename, relative } from 'node:path'
import { readText } from '../../../services/files/readText.ts'
import { isRepoScanTarget, scanUntrustedText } from '../../gates/injectionScan.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asNumber, jsonTypeOf } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault } from '../../toolkit/failures.ts'
import { getGuard } from '../../toolkit/files/readGuard.ts'
import { pathResolveNote, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveReadPath, maskSecretValues } from '../../toolkit/secrets.ts'

const MAX_LISTED = 500

export async function listDir(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const folder = resolveInWorkspace(args.path, ctx)
  if (folder === '') return fail('Missing required parameter: path')
  // Names are no secrets: whatever the answer is, the folder is listed.
  await approveReadPath(folder, ctx, 'list_dir')
  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => `${name}/`)
    const files = entries.filter((entry) => entry.isFile()).map(({ name }) => name)
    const shownFolders = folders.sort().slice(0, MAX_LISTED)
    const shownFiles = files.sort().slice(0, MAX_LISTED - shownFolders.length)
    const [shown, total] = [shownFolders.length + shownFiles.length, folders.length + files.length]
    return ok(
      [
        ...['DIRS:', ...orNone(shownFolders), '', 'FILES:', ...orNone(shownFiles)],
        ...(shown < total ? ['', `… [truncated: showing ${shown} of ${total} entries]`] : []),
      ].join('\n'),
    )
  } catch (error) {
    const { what, fix } = fsFault(error, folder, 'list')
    return coreFail('list_dir', what, fix, pathResolveNote(args.path, folder, ctx))
  }
}

const orNone = (names: string[]): string[] => (names.length === 0 ? ['(none)'] : names)

const READ_CAP_CHARS = 262_144
const READ_DEFAULT_LIMIT = 2000
const READ_MAX_LIMIT = 5000

export async function readFile(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  if (typeof args.path !== 'string')
    return fail(
      `read_file: "path" must be a JSON string (received ${jsonTypeOf(args.path)}). Fix: re-emit with "path" set to the file path as a quoted string.`,
    )
  const path = resolveInWorkspace(args.path, ctx)
  if (path === '')
    return fail('Missing required parameter: path. Re-emit the call with "path" set to the file path.')
  const mayShow = await approveReadPath(path, ctx, 'read_file')

  const file = await readText(path).catch((error: unknown) => fsFault(error, path, 'read'))
  if ('what' in file) return coreFail('read_file', file.what, file.fix, pathResolveNote(args.path, path, ctx))
  const { text } = file
  if (file.isBinary)
    return fail(
      `Binary file — not displayed: ${path}. Use read_image for images or a dedicated PDF/data tool for binary formats.`,
    )
  // What cannot be written back as it was stays unread for the tools that write.
  if (file.isEditable) getGuard(ctx.sessionId).recordRead(path, text)
  markRepositoryText(path, text, ctx)
  return ok(numberedWindow(mayShow ? text : maskSecretValues(text), args, mayShow))
}

function numberedWindow(text: string, args: ToolArgs, isWhole: boolean): string {
  const lines = text.slice(0, READ_CAP_CHARS).split('\n')
  const offset = Math.max(1, Math.floor(asNumber(args.offset, 1)))
  const limit = Math.floor(asNumber(args.limit, READ_DEFAULT_LIMIT))
  const shown = lines.slice(offset - 1, offset - 1 + Math.min(Math.max(1, limit), READ_MAX_LIMIT))
  const last = offset - 1 + shown.length

  const output = shown.map((line, index) => `${String(offset + index).padStart(4)}| ${line}`)
  if (!isWhole)
    output.push(
      '[NOTE] Secret-looking file outside the workspace: values are MASKED. If the user explicitly asked for this file, ask them to approve the unmask prompt.',
    )
  if (last < lines.length) output.push(`… [showing lines ${offset}–${last}; use offset to continue]`)
  if (text.length > READ_CAP_CHARS) output.push('… [file truncated at 256KB]')
  return output.join('\n')
}

const SCANNED_CHARS = 60_000

/** A text that outsiders can write is a reason for caution, the more so when it holds instructions. */
function markRepositoryText(path: string, text: string, ctx: ToolContext): void {
  const gates = getRunGates(ctx.sessionId)
  const origin = relative(ctx.workspace, path)
  if (!gates || !(isRepoScanTarget(origin) || isRepoScanTarget(basename(path)))) return
  const findings = scanUntrustedText(text.slice(0, SCANNED_CHARS))
  const labels = findings.slice(0, 3).map(({ label }) => label)
  const note =
    findings.length === 0
      ? 'repository text (untrusted by default)'
      : `${findings.length} injection pattern(s): ${labels.join('; ')}`
  gates.taint.mark(
    'repo',
    origin,
    note,
    findings.map(({ rule }) => rule),
  )
  if (findings.length === 0) return
  const shown = findings.slice(0, 5).map(({ rule, label, line }) => ({ rule, label, line }))
  ctx.emit({ type: 'taint_notice', origin, kind: 'repo', findings: shown })
}
