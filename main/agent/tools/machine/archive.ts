/*
 * Packs workspace files into a ZIP and unpacks one, leaving the format to the program behind
 * `archiver`. Packing goes through writeMade, which hands out a path to fill. Unpacking asks
 * first, checks the entry names, unpacks into a temporary folder, looks through the result, asks
 * again for files that start programs, and then moves the entries one by one. That order is what
 * keeps the destination untouched until everything has been examined; only the moving itself can
 * stop halfway.
 */
import { lstat, mkdir, stat } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { startPart } from '../../../services/files/part.ts'
import { realLocation } from '../../../services/files/realLocation.ts'
import { isInside } from '../../../services/files/roots.ts'
import type { ProgramRun } from '../../../services/shell/runProgram.ts'
import { noteTurnFileWrite } from '../../../services/turnWrites.ts'
import { askReason } from '../../gates/places.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { isInsideWorkspace, realWorkspace, resolveInWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { archiver } from './archivers.ts'
import { lookThrough, putInPlace, type Unpacked } from './unpacked.ts'

export async function archiveCreate(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // Anything but an array counts as no paths, and blank ones are dropped, so `['']` is reported as
  // a missing parameter.
  const given = Array.isArray(args.paths) ? args.paths : []
  const sources = given.map((path) => resolveInWorkspace(path, ctx)).filter(Boolean)
  if (sources.length === 0) return fail('Missing required parameter: paths (array of files/directories).')
  const path = await writeTarget(args.dest, ctx)
  if (path === '') return fail('Missing required parameter: dest')
  if (!/\.zip$/i.test(path)) return fail('dest must end with .zip (Compress-Archive/zip both produce zip).')
  for (const source of sources) if (!(await isThere(source))) return fail(`Source not found: ${source}`)

  const failure = await writeMade(
    {
      path,
      overwrite: true,
      title: 'Create archive',
      detail: `${sources.length} path(s) → ${path}`,
      newText: `[zip archive created from: ${sources.join(', ')}]`,
      force: await takesFromElsewhere(sources, ctx),
    },
    async (made) => {
      // The program writes to `made`, but it needs `path` too: an earlier archive there may lie
      // within a packed folder and has to be left out.
      const names = sources.map((source) => nameInArchive(source, ctx))
      const run = await archiver.pack(made, names, path, { cwd: ctx.workspace, signal: ctx.signal })
      return run.code === 0 ? null : fail(failureOf('archive_create', archiver.packer, run))
    },
    ctx,
  )
  if (failure) return failure
  return ok(`Created ${path} (${(await stat(path)).size} bytes, ${sources.length} path(s)).`)
}

/** An archive holds paths from the workspace on. To its program, a bare name could be an option. */
function nameInArchive(source: string, ctx: ToolContext): string {
  // In a workspace /w, the file /w/-dash becomes ./-dash. The workspace itself has no relative
  // name to give, and sources outside keep their full path.
  const isWithin = source !== ctx.workspace && isInsideWorkspace(source, ctx)
  return isWithin ? `.${sep}${relative(ctx.workspace, source)}` : source
}

export async function archiveExtract(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const archive = resolveInWorkspace(args.archive, ctx)
  if (archive === '') return fail('Missing required parameter: archive')
  // A blank destDir means the folder of the archive. That one has to pass as a write target too,
  // so an archive from outside needs a destDir in the workspace.
  const folder = await writeTarget(asString(args.destDir).trim() || dirname(archive), ctx)
  if (!(await isThere(archive))) return fail(`Archive not found: ${archive}`)

  const isAllowed = await ctx.approve({
    kind: 'write',
    title: 'Extract archive',
    detail: `${archive} → ${folder}`,
    payload: { path: folder, oldText: '', newText: `[contents extracted from ${archive}]` },
    force: await takesFromElsewhere([archive], ctx),
  })
  if (!isAllowed) return denied(ctx)
  try {
    return await extract(archive, folder, ctx)
  } catch (error) {
    return fail(`archive_extract failed: ${messageOf(error)}`)
  }
}

/** Into a folder of its own first: only what has been looked at gets to its place. */
async function extract(archive: string, folder: string, ctx: ToolContext): Promise<ToolOutcome> {
  // `destination` is used for looking and placing, while `folder` stays the name shown to the
  // user. The temporary folder starts from `existing`, because the destination may not be there
  // yet and mkdir below makes no parents.
  const { path: destination, existing } = (await realLocation(folder)) ?? { path: folder, existing: folder }
  const options = { cwd: ctx.workspace, signal: ctx.signal }
  const listed = await archiver.list(archive, options)
  // A failed listing is not reported here: the same archive then goes to the unpacker, whose
  // failure carries the message.
  const slips = listed.code === 0 ? listed.stdout.split(/\r?\n/).find(leavesFolder) : undefined
  if (slips !== undefined)
    return fail(
      `Blocked (zip-slip): archive entry "${slips.slice(0, 200)}" would extract outside the destination directory.`,
    )

  const part = startPart(join(existing, basename(archive)))
  try {
    // Without `recursive`, mkdir fails if the folder is already there, so the unpacker starts with
    // an empty one.
    await mkdir(part.path)
    const run = await archiver.unpack(archive, part.path, options)
    // Unzip ends with 1 when it has only warnings. The files are then used, and what it said is
    // added to the answer.
    const isWarned = archiver.warnings.includes(run.code)
    if (run.code !== 0 && !isWarned) return fail(failureOf('archive_extract', archiver.unpacker, run))

    const found = await lookThrough(part.path, destination)
    if (!(await approvePrograms(found, ctx))) return denied(ctx)
    // The destination is made this late so that a refusal or a bad link leaves no empty folder.
    await mkdir(destination, { recursive: true })
    for (const [done, each] of found.entries()) {
      // Entries already moved are not taken back. If the third of five fails, `done` is 2 and the
      // message says that 2 of 5 are in their place.
      const old = await putInPlace(each).catch((error: unknown) => {
        throw new Error(`${messageOf(error)} (${done} of ${found.length} entries are in their place)`)
      })
      if (each.kind === 'folder') continue
      noteTurnFileWrite(ctx.sessionId)
      // The record uses the path as it was asked for, not the one with links resolved: with
      // `folder` /w/lib leading to /data/lib, the place /data/lib/a.txt is noted as /w/lib/a.txt.
      getRunGates(ctx.sessionId)?.recordTouch(join(folder, relative(destination, each.place)), old)
    }
    const warning = isWarned ? `\n${archiver.unpacker} warned: ${saidBy(run)}` : ''
    return ok(`Extracted ${archive} → ${folder}${warning}`)
  } finally {
    // Runs on success, refusal and error alike, so the temporary folder does not outlive the call.
    part.clear()
  }
}

/** An entry that is named for a place outside the folder it is unpacked in. */
export const leavesFolder = (name: string): boolean =>
  /^(?:[a-z]:)?[\\/]/i.test(name) || name.split(/[\\/]/).includes('..') || name.includes('\0')

/** The first card could not name what starts programs by itself, such as a hook of git. */
async function approvePrograms(found: readonly Unpacked[], ctx: ToolContext): Promise<boolean> {
  // Links stay in the list, since a link can also stand where a program is looked for.
  const places = found.filter(({ kind }) => kind !== 'folder').map(({ place }) => place)
  const programs = places.filter((place) => askReason(place) !== null)
  if (programs[0] === undefined) return true
  // Of 23 programs the card lists 20 and adds `… and 3 more`; `writes` still holds all 23.
  const more = programs.length > 20 ? [`… and ${programs.length - 20} more`] : []
  return ctx.approve({
    kind: 'write',
    title: 'Extract archive',
    detail: [...programs.slice(0, 20), ...more].join('\n'),
    payload: { path: programs[0], oldText: '', newText: `[${programs.length} of ${places.length} files]` },
    writes: programs,
  })
}

/** A mode that allows writes in the workspace says nothing of files that are taken from elsewhere. */
async function takesFromElsewhere(sources: readonly string[], ctx: ToolContext): Promise<boolean> {
  if (ctx.fullAccess) return false
  // Both sides are compared with their links resolved. A link in the workspace to a file outside
  // counts as elsewhere, and so does a place that cannot be determined.
  const root = await realWorkspace(ctx)
  const places = await Promise.all(sources.map((path) => realLocation(path)))
  return places.some((place) => !place || !isInside(root, place.path))
}

/**
 * Because lstat looks at the link itself, one whose target is gone still counts as there. Any
 * error, not just a missing file, gives false.
 */
const isThere = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  )

function failureOf(tool: 'archive_create' | 'archive_extract', program: string, run: ProgramRun): string {
  // An exit code means that the program ran and its own words are worth showing. `failed` is taken
  // to mean that it could not be started, so the hint is to install it.
  if (run.ended !== 'failed') return `${tool} failed (exit ${run.code}): ${saidBy(run)}`
  return `${tool} failed: "${program}" is not installed on this system. Hint: install ${program}, or use run_command with tar.`
}

/**
 * The error output goes first, and the ordinary output stands in when that is blank. The cut at
 * 2000 characters keeps a talkative program from flooding the answer.
 */
const saidBy = ({ stdout, stderr }: ProgramRun): string =>
  (stderr.trim() || stdout.trim() || 'no output').slice(0, 2000)
