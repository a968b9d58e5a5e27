/*
 * Replaces or creates one whole text file for the agent. The path is resolved, the present text
 * read, the new text checked for syntax and a request built from what is known; writeApproved then
 * asks and writes. Nothing is asked before the syntax check has passed. Failures of reading and
 * writing both go through writeFailure, which other tools can use under their own name.
 */
import { counted } from '../../../../../shared/base/counted.ts'
import { readIfThere } from '../../../../services/files/readText.ts'
import { asString } from '../../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../../toolkit/context.ts'
import { coreFail, fsFault } from '../../../toolkit/failures.ts'
import { getGuard } from '../../../toolkit/files/readGuard.ts'
import { stateAfter, writeApproved } from '../../../toolkit/files/writeApproved.ts'
import { pathResolveNote, writeTarget } from '../../../toolkit/paths.ts'
import { syntaxProbe } from '../../edit/syntaxProbe.ts'

export async function writeFile(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = await writeTarget(args.path, ctx)
  if (path === '')
    return fail('Missing required parameter: path. Re-emit the call with "path" set to the destination path.')
  const content = asString(args.content)
  const failed = (error: unknown, verb: 'read' | 'write') =>
    writeFailure('write_file', error, path, verb, pathResolveNote(args.path, path, ctx))

  // Null stands for a file that is not there, which is not the same as an empty one: requestOf
  // makes it a creation instead of an overwrite.
  let before: string | null
  try {
    before = (await readIfThere(path))?.text ?? null
  } catch (error) {
    return failed(error, 'read')
  }
  const probe = await syntaxProbe(path, content, before)
  if (probe.error) return fail(`write_file blocked — ${probe.error}`)

  const request = requestOf(path, before, content, getGuard(ctx.sessionId).hasRead(path))
  // The old text goes along with the new one, so that a file changed while the card is open can be
  // told from the one the user was shown.
  const result = await writeApproved(request, [{ path, before, after: content }], ctx)
  if (result.refused) return result.refused
  const [fault] = result.faults
  if (fault) return failed(fault.error, 'write')
  const warning = probe.warn ? `\n${probe.warn}` : ''
  return ok(`Wrote ${counted('# byte|# bytes', Buffer.byteLength(content))} to ${path}${warning}`)
}

/** The failure of a tool that could not write, or not see what it would overwrite. */
export function writeFailure(
  tool: string,
  error: unknown,
  path: string,
  verb: 'read' | 'write',
  note = '',
): ToolOutcome {
  // What the disk looks like afterwards is added for writes only, as a failed read has changed
  // nothing.
  const { what, fix } = fsFault(error, path, verb)
  const notes = [note, verb === 'write' ? stateAfter(error) : ''].filter(Boolean).join('\n')
  return coreFail(tool, what, `${fix}; the path must stay inside the workspace (or enable fullAccess)`, notes)
}

const SHOWN_CHARS = 400

function requestOf(path: string, before: string | null, after: string, wasRead: boolean) {
  const payload = { path, oldText: before ?? '', newText: after }
  if (before === null) return { title: 'Create file', detail: `Create ${path}`, payload }
  // These are lengths of strings, while the answer of the tool counts UTF-8 bytes: an `ä` is 1
  // here and 2 there.
  const sizes = `(${before.length} → ${after.length} chars)`
  if (wasRead) return { title: 'Edit file', detail: `Overwrite ${path} ${sizes}`, payload }
  const detail = [
    `OVERWRITE WITHOUT PRIOR READ — ${path} ${sizes}.`,
    'This file was never read in this session: the first 400 bytes are shown for review. Read it first (read_file) if the content matters.',
    '---',
    before.slice(0, SHOWN_CHARS) + (before.length > SHOWN_CHARS ? '\n…' : ''),
  ].join('\n')
  // With `force` the card is meant to appear even in a mode that would let ordinary writes pass.
  return { title: 'Overwrite UNREAD file', detail, payload, force: true }
}
