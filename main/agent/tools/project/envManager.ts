/*
 * Lists the language versions that the known version managers have installed, or makes one of them
 * the choice for the workspace. Both paths ask each entry of VERSION_MANAGERS for its versions,
 * where a falsy answer counts as not installed and an empty list as installed but bare. Choosing
 * goes one of two ways, by the shape of the manager: with a file name, the version is written to
 * that file in the workspace after approval; with a prefix, nothing is written and the answer
 * tells what to put before a command.
 */
import { join } from 'node:path'
import { readIfThere } from '../../../services/files/readText.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault } from '../../toolkit/failures.ts'
import { writeApproved } from '../../toolkit/files/writeApproved.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { type Installed, VERSION_MANAGERS, type VersionManager } from './versionManagers.ts'

/** Lists the versions of languages that are installed side by side, or says how to work with one of them. */
export async function envManager(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  return args.action === 'use' ? switchVersion(args, ctx) : listVersions(ctx)
}

async function listVersions({ workspace }: ToolContext): Promise<ToolOutcome> {
  // The managers are asked side by side, yet the lines keep the order of VERSION_MANAGERS, since
  // Promise.all returns its results in the order of its input.
  const found = await Promise.all(
    VERSION_MANAGERS.map(async (manager) => ({ manager, versions: await manager.versions(workspace) })),
  )
  // A manager without a list drops out here, while one with an empty list stays and shows "none
  // yet". So the failure below is reached only when not one manager is installed.
  const lines = found.flatMap(({ manager, versions }) =>
    versions
      ? [`${manager.name} (${manager.language}): ${versions.map(labelOf).join(', ') || 'none yet'}`]
      : [],
  )
  if (lines.length > 0) return ok(lines.join('\n'))
  return coreFail(
    'env_manager',
    'no version manager is installed (looked for nvm, conda, rbenv and pyenv)',
    `install the one that the project needs: ${VERSION_MANAGERS.map(({ name, install }) => `${name}: ${install}`).join('; ')}`,
  )
}

const labelOf = ({ version, isActive, note }: Installed): string =>
  `${version}${note ? ` (${note})` : ''}${isActive ? ' [active]' : ''}`

async function switchVersion(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // An unknown or absent manager gives undefined here and is refused together with an empty
  // version.
  const manager = VERSION_MANAGERS.find(({ name }) => name === args.manager)
  // "v20.1.0" becomes "20.1.0", but a "v" before anything other than a digit stays, so that an
  // environment called "vision" keeps its name.
  const asked = asString(args.version)
    .trim()
    .replace(/^v(?=\d)/, '')
  if (!manager || !asked) return fail('env_manager: "use" needs "manager" and "version"; "list" shows both.')
  const versions = await manager.versions(ctx.workspace)
  if (!versions)
    return fail(`env_manager: ${manager.name} is not installed — ${manager.install}, then retry.`)
  // An exact match wins over a partial one. Otherwise the last fitting entry is taken, so "newest"
  // rests on each manager listing its versions in ascending order. With 20.1.0 and 20.9.0
  // installed, "20" gives 20.9.0, while "2" gives neither, because fits wants a dot after what was
  // asked.
  const chosen =
    versions.find(({ version }) => version === asked) ?? versions.findLast((each) => fits(each, asked))
  if (!chosen) {
    const installed = versions.map(({ version }) => version).join(', ') || 'none'
    return fail(`env_manager: ${manager.name} has no version "${asked}" (installed: ${installed}).`)
  }
  return 'file' in manager
    ? writeVersionFile(manager.file, chosen.version, ctx)
    : tellPrefix(manager, chosen.version, ctx)
}

/** "20" means the newest 20.x; an environment may also be called by the version that it holds. */
const fits = ({ version, note = '' }: Installed, asked: string): boolean =>
  version.startsWith(`${asked}.`) || `${note}.`.includes(` ${asked}.`)

/** The manager looks for this file whenever one of its programs starts in the folder. */
async function writeVersionFile(name: string, version: string, ctx: ToolContext): Promise<ToolOutcome> {
  const path = await writeTarget(join(ctx.workspace, name), ctx)
  // Null marks a file that isn't there yet, which an empty text could not tell from an empty file;
  // only the payload turns it into an empty text.
  const before = (await readIfThere(path))?.text ?? null
  const after = `${version}\n`
  const payload = { path, oldText: before ?? '', newText: after }
  const request = { title: `Use version ${version}`, detail: `${name}: ${version}`, payload }
  const result = await writeApproved(request, [{ path, before, after }], ctx)
  if (result.refused) return result.refused
  const [fault] = result.faults
  if (fault) {
    const { what, fix } = fsFault(fault.error, path, 'write')
    return coreFail('env_manager', what, fix)
  }
  return ok(`${name} now names ${version}: it holds for every command in this folder.`)
}

async function tellPrefix(
  { name, prefix }: Extract<VersionManager, { prefix: unknown }>,
  version: string,
  ctx: ToolContext,
): Promise<ToolOutcome> {
  const before = prefix(version)
  // The card shows the prefix without its trailing " &&", whereas the answer keeps it, because
  // there a command follows.
  const command = before.replace(/ &&$/, '')
  const payload = { command, cwd: ctx.workspace }
  const title = `Use ${name} version ${version}`
  if (!(await ctx.approve({ kind: 'command', title, detail: command, payload }))) return denied(ctx)
  return ok(
    `Every command gets a shell of its own, so ${name} has to stand before each that needs ${version}:\n${before} <command>`,
  )
}
