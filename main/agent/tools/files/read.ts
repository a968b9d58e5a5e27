/*
 * Lists folders and shows numbered windows of text files. Both tools resolve the path, ask for
 * approval where it is needed, and turn file system errors into an answer with a suggested fix.
 * For a file, `textAndWindow` fetches the text and cuts the window, the text is checked for binary
 * content and marked if outsiders can write it, and `numbered` renders what fits. The raw text
 * serves the checks and the read guard, while the window holds the masked version if the user
 * refused.
 */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { counted } from '../../../../shared/base/counted.ts'
import { errorCode } from '../../../services/files/errorCode.ts'
import { type LineWindow, readLineWindow } from '../../../services/files/lineWindow.ts'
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

/**
 * One limit for folders and files together; folders are served first.
 */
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
    // An empty name stands for something like a socket or a pipe. It is dropped here and so does
    // not count in the total either.
    const files = names.filter((name) => name !== '' && !name.endsWith('/'))
    const shownFolders = folders.sort().slice(0, MAX_LISTED)
    // With 120 folders 380 files can follow; with 500 or more the list of files is empty.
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
  // `Dirent` describes the link itself, so links need the extra step below to be told apart as
  // files or folders.
  if (!entry.isSymbolicLink()) return entry.isDirectory() ? `${name}/` : entry.isFile() ? name : ''
  const link = await followLink(path, fence)
  if (link?.kind === 'folder') return `${name}/`
  return link?.kind === 'file' ? name : linkLabel(path)
}

const orNone = (names: string[]): string[] => (names.length === 0 ? ['(none)'] : names)

/**
 * Counted in characters of the string, not in bytes; the line numbers added later are not
 * included.
 */
const READ_CAP_CHARS = 262_144
/** More than that cannot be shown, whatever its letters are. */
const MAX_WINDOW_BYTES = 4 * READ_CAP_CHARS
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
  // False does not stop the reading: it means that values are masked and a note is added.
  const mayShow = await approveReadPath(path, ctx, 'read_file')

  // Lines count from 1, so 0 and negative offsets become 1, and 2.9 becomes 2.
  const offset = Math.max(1, Math.floor(asNumber(args.offset, 1)))
  const asked = Math.floor(asNumber(args.limit, READ_DEFAULT_LIMIT))
  // A limit of 0 becomes 1 and 9000 becomes 5000.
  const limit = Math.min(Math.max(1, asked), READ_MAX_LIMIT)
  try {
    const { text, window } = await textAndWindow(path, { from: offset, count: limit }, mayShow, ctx)
    // A zero byte is taken as the sign of a binary file. For a very large file only the window is
    // tested, so zeros elsewhere in it do not matter.
    if (text.includes('\0'))
      return fail(
        `Binary file — not displayed: ${path}. Use read_image for images or a dedicated PDF/data tool for binary formats.`,
      )
    // Comes before the check for an offset behind the end, so a file is marked even when none of
    // its lines are shown.
    markRepositoryText(path, text, ctx)
    if (window.endsAt !== undefined)
      return ok(`The file has ${counted('# line|# lines', window.endsAt)}: nothing stands at line ${offset}.`)
    return ok(numbered(window, offset, mayShow))
  } catch (error) {
    const { what, fix } = fsFault(error, path, 'read')
    return coreFail('read_file', what, fix, pathResolveNote(args.path, path, ctx))
  }
}

/** The lines that were asked for, and the text of the whole file; of a very large one only that of the lines. */
async function textAndWindow(
  path: string,
  range: { from: number; count: number },
  mayShow: boolean,
  ctx: ToolContext,
): Promise<{ text: string; window: LineWindow }> {
  // Applied to the window only. The returned `text` stays unmasked and must not be put into an
  // answer.
  const shown = (text: string) => (mayShow ? text : maskSecretValues(text))
  try {
    const { text, isEditable } = await readText(path)
    // What cannot be written back as it was stays unread for the tools that write.
    if (isEditable) getGuard(ctx.sessionId).recordRead(path, text)
    const lines = shown(text).split('\n')
    // An empty file splits into one empty line, so offset 1 is still valid there.
    if (range.from > lines.length) return { text, window: { lines: [], goesOn: false, endsAt: lines.length } }
    const end = range.from - 1 + range.count
    return { text, window: { lines: lines.slice(range.from - 1, end), goesOn: end < lines.length } }
  } catch (error) {
    // EFBIG says that the file is too large to be read whole. This way round it records nothing in
    // the read guard, because the whole text was never seen.
    if (errorCode(error) !== 'EFBIG') throw error
    const window = await readLineWindow(path, { ...range, maxBytes: MAX_WINDOW_BYTES }, ctx.signal)
    const text = window.lines.join('\n')
    return { text, window: { ...window, lines: shown(text).split('\n') } }
  }
}

function numbered({ lines, goesOn }: LineWindow, offset: number, isWhole: boolean): string {
  const shown = linesThatFit(lines)
  // The number of the last line really shown, which may be lower than asked for. The next window
  // starts at `last` + 1.
  const last = offset - 1 + shown.length

  const output = shown.map((line, index) => `${String(offset + index).padStart(4)}| ${line}`)
  if (!isWhole)
    output.push(
      '[NOTE] Secret-looking file outside the workspace: values are MASKED. If the user explicitly asked for this file, ask them to approve the unmask prompt.',
    )
  // Two reasons to continue: the file has more lines than the window, or the window has more than
  // there was room for.
  if (goesOn || shown.length < lines.length)
    output.push(`… [showing lines ${offset}–${last}; use offset to continue]`)
  // Only a first line can be cut, so comparing that one is enough.
  if (shown[0] !== lines[0]) output.push('… [file truncated at 256KB]')
  return output.join('\n')
}

/** Whole lines, so that the next window can begin with the one that found no room. Only a first line may be cut. */
function linesThatFit(lines: string[]): string[] {
  let room = READ_CAP_CHARS
  const end = lines.findIndex((line) => {
    // The 1 is the newline. With 100 characters a line, 2621 lines leave 44, and the next one
    // brings the room to -56, so `end` is 2621.
    room -= line.length + 1
    return room < 0
  })
  // If the first line is already too long, `end` is 0; one line is kept all the same and cut to
  // the limit. The cut leaves the others as they are, since they fitted.
  return end < 0 ? lines : lines.slice(0, Math.max(1, end)).map((line) => line.slice(0, READ_CAP_CHARS))
}

/**
 * Instructions behind this many characters are not found; the file is still marked as repository
 * text.
 */
const SCANNED_CHARS = 60_000

/** A text that outsiders can write is a reason for caution, the more so when it holds instructions. */
function markRepositoryText(path: string, text: string, ctx: ToolContext): void {
  const gates = getRunGates(ctx.sessionId)
  const origin = relative(ctx.workspace, path)
  // Tested by the path in the workspace and by the name alone, so a file whose name qualifies
  // counts in any folder.
  if (!gates || !(isRepoScanTarget(origin) || isRepoScanTarget(basename(path)))) return
  const findings = scanUntrustedText(text.slice(0, SCANNED_CHARS))
  const labels = findings.slice(0, 3).map(({ label }) => label)
  const note =
    findings.length === 0
      ? 'repository text (untrusted by default)'
      : `${findings.length} injection pattern(s): ${labels.join('; ')}`
  // Marks the text even without findings; the list of rules is then empty.
  gates.taint.mark(
    'repo',
    origin,
    note,
    findings.map(({ rule }) => rule),
  )
  if (findings.length === 0) return
  // At most five findings go out, though the note counts them all, and only with rule, label and
  // line.
  const shown = findings.slice(0, 5).map(({ rule, label, line }) => ({ rule, label, line }))
  ctx.emit({ type: 'taint_notice', origin, kind: 'repo', findings: shown })
}
