import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { followLink, linkLabel } from '../../../services/files/links.ts'
import { readText } from '../../../services/files/readText.ts'
import { isRepoScanTarget, scanUntrustedText } from '../../gates/injectionScan.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asNumber, jsonTypeOf } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault } from '../../toolkit/failures.ts'
import { getGuard } from '../../toolkit/files/readGuard.ts'
import { pathResolveNote, realWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveReadPath, maskSecretValues } from '../../toolkit/secrets.ts'

const MAX_LISTED = 500

export async function listDir(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const folder = resolveInWorkspace(args.path, ctx)
  if (folder === '') return fail('Missing required parameter: path')
  // Names are no secrets: whatever the answer is, the folder is listed.
  await approveReadPath(folder, ctx, 'list_dir')
  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const fence = await realWorkspace(ctx)
    const names = await Promise.all(
      entries.map((entry) => listedName(entry, join(folder, entry.name), fence)),
    )
    const folders = names.filter((name) => name.endsWith('/'))
    const files = names.filter((name) => name !== '' && !name.endsWith('/'))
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

/** Ends in a slash for a folder; empty for what is neither file nor folder. A link says where it leads, if not here. */
async function listedName(entry: Dirent, path: string, fence: string): Promise<string> {
  const { name } = entry
  if (!entry.isSymbolicLink()) return entry.isDirectory() ? `${name}/` : entry.isFile() ? name : ''
  const link = await followLink(path, fence)
  if (link?.kind === 'folder') return `${name}/`
  return link?.kind === 'file' ? name : linkLabel(path)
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
  const lines = text.split('\n')
  const offset = Math.max(1, Math.floor(asNumber(args.offset, 1)))
  const limit = Math.floor(asNumber(args.limit, READ_DEFAULT_LIMIT))
  const asked = lines.slice(offset - 1, offset - 1 + Math.min(Math.max(1, limit), READ_MAX_LIMIT))
  const shown = linesThatFit(asked)
  const last = offset - 1 + shown.length

  const output = shown.map((line, index) => `${String(offset + index).padStart(4)}| ${line}`)
  if (!isWhole)
    output.push(
      '[NOTE] Secret-looking file outside the workspace: values are MASKED. If the user explicitly asked for this file, ask them to approve the unmask prompt.',
    )
  if (last < lines.length) output.push(`… [showing lines ${offset}–${last}; use offset to continue]`)
  if (shown[0] !== asked[0]) output.push('… [file truncated at 256KB]')
  return output.join('\n')
}

/** Whole lines, so that the next window can begin with the one that found no room. Only a first line may be cut. */
function linesThatFit(lines: string[]): string[] {
  let room = READ_CAP_CHARS
  const end = lines.findIndex((line) => {
    room -= line.length + 1
    return room < 0
  })
  return end < 0 ? lines : lines.slice(0, Math.max(1, end)).map((line) => line.slice(0, READ_CAP_CHARS))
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
