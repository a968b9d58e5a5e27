import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import { errorCode } from '../../../services/files/errorCode.ts'
import { readIfThere } from '../../../services/files/readText.ts'
import { replaceFile } from '../../../services/files/replaceFile.ts'
import { noteTurnFileWrite } from '../../../services/turnWrites.ts'
import { getRunGates } from '../../gates/runGates.ts'
import type { LineSpan } from '../../gates/spans.ts'
import { denied, fail, type ToolContext, type ToolOutcome } from '../context.ts'
import { getGuard, staleRead } from './readGuard.ts'

export interface TextChange {
  path: string
  /** What the file held when the new text was made of it; null when there was no file. */
  before: string | null
  after: string
  /** The lines of the new text that are new; all of them when absent. */
  span?: LineSpan
}

export interface WriteFault {
  path: string
  error: unknown
}

/** What has become of a file that could not be written. Where it's no longer what it was, the error itself says so. */
export const stateAfter = (error: unknown): string =>
  errorCode(error) === '' ? '' : 'Nothing was written: the file is as it was.'

/** Either the tool's answer, because nothing was written, or the files that could not be written. */
export type WriteResult = { refused: ToolOutcome } | { refused: null; faults: WriteFault[] }

/**
 * The one road by which tools write texts: ask, check that the files are still what the user was shown, write, read
 * back, and note the change where later steps look for it.
 */
export async function writeApproved(
  request: Omit<ApprovalRequest, 'kind'>,
  changes: readonly TextChange[],
  ctx: ToolContext,
): Promise<WriteResult> {
  const writes = changes.map(({ path }) => path)
  if (!(await ctx.approve({ kind: 'write', writes, ...request }))) return { refused: denied(ctx) }
  return writeAgreed(changes, ctx)
}

/** What comes behind the question. By itself it is for a change that the user has agreed to in another one. */
export async function writeAgreed(
  changes: readonly TextChange[],
  ctx: Pick<ToolContext, 'sessionId'>,
): Promise<WriteResult> {
  // The user may have taken an hour, and worked on the files meanwhile.
  const checked: CheckedChange[] = []
  for (const change of changes) {
    const found = await readIfThere(change.path).catch(() => undefined)
    if (found === undefined || (found?.text ?? null) !== change.before)
      return { refused: fail(staleRead(change.path)) }
    checked.push({ ...change, old: found?.bytes ?? null })
  }
  const faults: WriteFault[] = []
  for (const change of checked) {
    await writeChange(change, ctx.sessionId).catch((error: unknown) => {
      faults.push({ path: change.path, error })
    })
  }
  return { refused: null, faults }
}

interface CheckedChange extends TextChange {
  /** The file as it is on disk; null when there is none. */
  old: Uint8Array | null
}

async function writeChange({ path, old, after, span }: CheckedChange, sessionId: string): Promise<void> {
  if (!old) await mkdir(dirname(path), { recursive: true })
  await replaceFile(path, after)
  await verifyWrittenFile(path, after)
  noteTurnFileWrite(sessionId)
  getGuard(sessionId).recordWrite(path, after)
  const gates = getRunGates(sessionId)
  gates?.recordWrite(path, old)
  const { start, end } = span ?? { start: 1, end: after.split('\n').length }
  gates?.reportSpan(path, start, end)
}

/** Nothing is reported as written that was not read back. */
async function verifyWrittenFile(path: string, text: string): Promise<void> {
  const expected = Buffer.from(text)
  const found = await readFile(path).catch((error: unknown) => {
    throw new Error(`write verification failed — cannot re-read ${path}: ${messageOf(error)}`)
  })
  if (found.equals(expected)) return
  throw new Error(
    `write verification failed — ${path} holds ${found.length} bytes but ${expected.length} bytes were requested. The file may be locked, on a full disk, or changed by another process; nothing was claimed as written.`,
  )
}
