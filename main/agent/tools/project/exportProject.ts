/*
 * Builds an npm-style project with its own script and zips the folder that the build produced. The
 * steps run in a fixed order, and each can end the call with an outcome of its own: settle the
 * folder, derive the command, get approval, run it, find the output folder, then collect and write
 * the archive. The command is approved before it runs, and the write goes through writeMade with a
 * card of its own. Files that were refused or unreadable don't fail the export, but they are
 * counted and named in the answer.
 */
import { existsSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { folderText } from '../../../services/files/folderFile.ts'
import { isFolder } from '../../../services/files/isFolder.ts'
import { isInside } from '../../../services/files/roots.ts'
import { runJob } from '../../documents/runJob.ts'
import { shapeLogOutput } from '../../engine/context/logShape.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { errLine } from '../../toolkit/failures.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { expandTilde, realWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { embedPathArg } from '../../toolkit/quoting.ts'
import { approveReadPath } from '../../toolkit/secrets.ts'
import { runWhereAllowed } from '../shell/runWhereAllowed.ts'
import { filesToExport } from './exportFiles.ts'

const EXPORT_BUILD_TIMEOUT_MS = 600_000
const MAX_OUTPUT = 40_000
const SHOWN_OF_FAILURE = 3000

/**
 * Tried in this order when no script is named; the first that the manifest holds with a non-empty
 * value is run.
 */
const BUILD_SCRIPTS = ['build', 'build:prod', 'package', 'compile']
/**
 * The first of these that is a folder is packed, so with both "dist" and "build" present "dist" is
 * taken.
 */
const EXPORT_OUTPUT_DIRS = ['dist', 'build', 'out', 'output', '.output', 'public/build']

/** Whose lock file is there builds. `yarn pack` would be a command of its own, and so each is told to run a script. */
const MANAGERS = [
  ['pnpm-lock.yaml', 'pnpm'],
  ['yarn.lock', 'yarn'],
  ['bun.lockb', 'bun'],
  ['bun.lock', 'bun'],
] as const

/** Builds the project by its own script, and packs what came of it. */
export async function exportProject(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const [dir, script, outDir, dest] = [args.dir, args.script, args.out_dir, args.dest].map((value) =>
    asString(value).trim(),
  )
  // A rejected path becomes null here, so that the answer speaks of dir and not of the underlying
  // error.
  const folder = dir ? await writeTarget(dir, ctx).catch(() => null) : ctx.workspace
  if (folder === null) return fail(`dir must stay inside the workspace: ${dir}`)

  const build = buildCommand(folder, script)
  // A refusal carries "ok" and a command doesn't, which is how the two results are told apart.
  if ('ok' in build) return build
  const { command } = build
  const card = { title: 'Build project (export_project)', detail: `${command} in ${folder}` }
  if (!(await ctx.approve({ kind: 'command', ...card, payload: { command, cwd: folder } })))
    return denied(ctx)
  const run = await runWhereAllowed(command, folder, {
    timeoutMs: EXPORT_BUILD_TIMEOUT_MS,
    signal: ctx.signal,
    maxOutput: MAX_OUTPUT,
  })
  // A command that never started is reported apart from one that ran and failed, as it has no
  // build log to shape.
  if (!run.ran) return fail(`export_project: build failed to start: ${run.output}`)
  if (run.exitCode !== 0) {
    const shaped = shapeLogOutput(ctx.sessionId, 'export_project', run.output, run.exitCode)
    return fail(
      `export_project: "${command}" exited ${run.exitCode} — no zip was produced.\n${shaped.slice(-SHOWN_OF_FAILURE)}\nFix the build error first (run_command for details), then retry export_project.`,
    )
  }

  const candidates = outDir ? [outDir] : EXPORT_OUTPUT_DIRS
  // Names count from the project folder, not from the workspace; resolve lets an absolute out_dir
  // stand as it is.
  const output = await firstFolder(candidates.map((name) => resolve(folder, expandTilde(name))))
  if (!output)
    return fail(
      `export_project: build succeeded but no output directory was found (checked: ${candidates.join(', ')}). Pass out_dir:"..." with the folder your build produces.`,
    )
  // Without dest, a project in "web" gives "web-export.zip". The basename of a filesystem root is
  // empty, hence "project" as the last resort.
  const target = await writeTarget(dest || `${basename(folder) || 'project'}-export.zip`, ctx)
  return packed({ command, output, target }, ctx)
}

function buildCommand(folder: string, asked = ''): { command: string } | ToolOutcome {
  const path = join(folder, 'package.json')
  const manifest = parseRecord(folderText(folder, 'package.json'))
  if (!manifest)
    return fail(
      `export_project: no package.json found at ${path} — this tool builds npm projects. For a plain static folder use archive_create (paths:[dir]) instead.`,
    )
  const scripts = isRecord(manifest.scripts) ? manifest.scripts : {}
  // A script that was asked for isn't looked up in the manifest: if it doesn't exist, the manager
  // itself fails and its output is shown.
  const script = asked || BUILD_SCRIPTS.find((name) => Object.hasOwn(scripts, name) && scripts[name])
  if (!script)
    return fail(
      `export_project: no build script found. Available scripts: ${Object.keys(scripts).join(', ') || '(none)'}. Pass script:"..." explicitly, or add a "build" script to package.json.`,
    )
  // A leading dash would make the manager read the name as an option, as with "--version". Quotes
  // and line breaks are refused before the name goes into a command line.
  if (/^-|["\r\n]/.test(script)) return fail(`export_project: "${script}" cannot be the name of a script.`)

  const [, manager] = MANAGERS.find(([lock]) => existsSync(join(folder, lock))) ?? ['', 'npm']
  // "build:prod" goes in bare, while a name with a space or another special character is passed
  // through embedPathArg first.
  return { command: `${manager} run ${/^[\w:.-]+$/.test(script) ? script : embedPathArg(script)}` }
}

async function firstFolder(paths: string[]): Promise<string | undefined> {
  for (const path of paths) if (await isFolder(path)) return path
  return undefined
}

async function packed(
  { command, output, target }: { command: string; output: string; target: string },
  ctx: ToolContext,
): Promise<ToolOutcome> {
  // The target is handed over so that an archive lying in the output folder doesn't pack its own
  // earlier version.
  const { files: found, stopped } = await filesToExport(output, target)
  // Both sides are compared by their real paths, so a "dist" that is a link leading out of the
  // workspace counts as foreign, and then each of its files needs approval to be read.
  const isForeign = !isInside(await realWorkspace(ctx), await realpath(output))
  const files: typeof found = []
  for (const file of found)
    if (!isForeign || (await approveReadPath(file.path, ctx, 'export_project'))) files.push(file)
  if (files.length === 0)
    return fail(`export_project: the output directory ${output} is empty — nothing to zip.`)

  // Starts with the files that were refused and grows by those the job couldn't read. With 10
  // found, 2 refused and 1 unread it ends at 3, and the answer says 7 files. It has to be read
  // after writeMade, since the callback adds to it.
  let leftOut = found.length - files.length
  const failure = await writeMade(
    {
      path: target,
      overwrite: true,
      title: 'Write export zip',
      detail: `${files.length} file(s) from ${output} → ${target}`,
      newText: `[export zip: ${files.length} files]`,
    },
    async (to) => {
      // A failure of the job is returned as an outcome and not thrown; null tells writeMade that
      // the file was made.
      try {
        leftOut += (await runJob('pack', { files, to }, { signal: ctx.signal })).unread
        return null
      } catch (error) {
        return fail(`export_project: writing the zip failed: ${errLine(error)}`)
      }
    },
    ctx,
  )
  if (failure) return failure

  // Hitting a cap and leaving out files are separate reasons, so the answer can carry both notes.
  const missing = [
    ...(stopped ? [stopped] : []),
    ...(leftOut > 0 ? [`${leftOut} file(s) were not allowed or could not be read`] : []),
  ]
  return ok(
    [
      `Export ready: ${target}`,
      `build: ${command} (exit 0) · output dir: ${output}`,
      `zip: ${found.length - leftOut} files, ${formatBytes((await stat(target)).size)}`,
      ...missing.map((reason) => `NOTE: ${reason} — the zip is partial.`),
      'Next: open_path the zip, or reveal_in_folder to show it.',
    ].join('\n'),
  )
}
