import { mkdir, readFile, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { errorCode, isMissing } from '../../../services/files/errorCode.ts'
import { startPart } from '../../../services/files/part.ts'
import { realLocation } from '../../../services/files/realLocation.ts'
import { replaceWithFile } from '../../../services/files/replaceFile.ts'
import { noteTurnFileWrite } from '../../../services/turnWrites.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { denied, fail, type ToolContext, type ToolOutcome } from '../context.ts'
import { errLine } from '../failures.ts'

export interface MadeFile {
  /** Where it is to stand, from `writeTarget`. */
  path: string
  /** Without it, a file that is there already fails the call before anybody is asked. */
  overwrite: boolean
  title: string
  detail: string
  /** What the card shows in place of the bytes, such as "[archive of 12 files]". */
  newText: string
  /** What it shows of a file that is replaced. */
  oldText?: string
  /** Asks the user in every mode. */
  force?: boolean
  /** For a tool that has words of its own for a file that cannot be written. */
  unwritable?(reason: string): string
}

/**
 * The one road for files that a program makes, such as pictures, media and archives. `make` writes to the path that it
 * is given, which has the file's own name, and answers null or why there is no file. Null when the new file is in its
 * place; else the tool's answer, and everything is as it was.
 */
export async function writeMade(
  {
    path,
    overwrite,
    detail,
    newText,
    oldText = '(existing file will be replaced)',
    unwritable = (reason) => `Cannot write ${path}: ${reason}`,
    ...request
  }: MadeFile,
  make: (path: string) => Promise<ToolOutcome | null>,
  ctx: ToolContext,
): Promise<ToolOutcome | null> {
  const shown = await fileAt(path)
  if (shown?.isDirectory()) return fail(`Destination is a folder: ${path}`)
  if (shown && !overwrite)
    return fail(`Destination already exists: ${path} (pass overwrite:true to replace).`)
  const payload = { path, oldText: shown ? oldText : '', newText }
  const card = { ...request, detail: shown ? `${detail}\nreplaces the existing file` : detail }
  if (!(await ctx.approve({ kind: 'write', isMade: true, payload, ...card }))) return denied(ctx)

  // On the drive of the file, but in no folder that would be left behind if nothing came of it.
  const { path: place, existing } = (await realLocation(path)) ?? { path, existing: dirname(path) }
  const part = startPart(join(existing === place ? dirname(place) : existing, basename(place)))
  try {
    await mkdir(part.path)
    const made = join(part.path, basename(place))
    const failure = await make(made)
    if (failure) return failure
    if (!(await fileAt(made))?.isFile()) return fail(`No file was made for ${path}.`)

    const found = await fileAt(place)
    if (found?.mtimeMs !== shown?.mtimeMs) return fail(`${path} was changed meanwhile. It was left as it is.`)
    const old = found && (await readFile(place))
    await mkdir(dirname(place), { recursive: true })
    await replaceWithFile(place, made)
    noteTurnFileWrite(ctx.sessionId)
    getRunGates(ctx.sessionId)?.recordWrite(path, old)
    return null
  } catch (error) {
    return fail(unwritable(errLine(error)))
  } finally {
    part.clear()
  }
}

async function fileAt(path: string) {
  try {
    return await stat(path)
  } catch (error) {
    // Below a file there is nothing either: making the folder says why.
    if (isMissing(error) || errorCode(error) === 'ENOTDIR') return null
    throw error
  }
}
