/*
 * Turns a request for packages into one command line for npm, pnpm, yarn, bun or pip, and runs it
 * in a folder of the workspace. The manager, its program, the folder and the names are checked in
 * that order, and the first check that fails ends the call before the command is put up for
 * approval. The table of managers holds what differs between the programs; the rest of the path is
 * common to them. What the command printed is shaped and goes back cut to its last characters.
 */
import { access } from 'node:fs/promises'
import { join } from 'node:path'
import { isFolder } from '../../../services/files/isFolder.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { shapeLogOutput } from '../../engine/context/logShape.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { approveAndRunCaptured } from '../shell/approveAndRun.ts'
import { PIP_EXE } from './envProbe.ts'

const DOCTOR_BUILD_TIMEOUT_MS = 600_000
const MAX_OUTPUT = 40_000
const MAX_PACKAGES = 40

interface Manager {
  program: string
  /** Installs what the project names; null where it names nothing. */
  all(folder: string, dev: boolean): Promise<string | null>
  /** The command up to the names. */
  add(dev: boolean): string
}

const MANAGERS: Record<string, Manager> = {
  npm: {
    program: 'npm',
    // Without names, npm installs what package.json lists, so one builder serves both cases.
    all: async (_folder, dev) => npmInstall(dev),
    add: npmInstall,
  },
  pnpm: { program: 'pnpm', all: async () => 'pnpm install', add: (dev) => `pnpm add${dev ? ' -D' : ''}` },
  yarn: { program: 'yarn', all: async () => 'yarn install', add: (dev) => `yarn add${dev ? ' -D' : ''}` },
  bun: { program: 'bun', all: async () => 'bun install', add: (dev) => `bun add${dev ? ' -d' : ''}` },
  pip: {
    program: PIP_EXE,
    // Only whether the file can be reached decides between the command and null; the dev flag
    // plays no part for pip.
    all: (folder) =>
      access(join(folder, 'requirements.txt')).then(
        () => `${PIP_EXE} install -r requirements.txt`,
        () => null,
      ),
    add: () => `${PIP_EXE} install`,
  },
}

function npmInstall(dev: boolean): string {
  return `npm install --no-fund --no-audit${dev ? ' --save-dev' : ''}`
}

/** Neither an option, nor a user's home folder, nor anything that means something to a shell. */
const PACKAGE_NAME = /^[\w@/.^][\w@/.~^-]*$/

/** Installs packages, or all that the project asks for. */
export async function envInstall(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = asString(args.manager).trim().toLowerCase()
  // A plain lookup would also find inherited keys, and "constructor" would pass for a manager.
  const manager = Object.hasOwn(MANAGERS, name) ? MANAGERS[name] : undefined
  if (!manager)
    return fail(`Unknown manager "${asString(args.manager)}" — use npm | pnpm | yarn | bun | pip.`)
  if ((await versionOf(manager.program)) === null)
    return fail(
      `"${manager.program}" is not installed on this machine — install it first (honest failure; nothing was installed).`,
    )

  const asked = asString(args.cwd).trim()
  // An empty cwd means the workspace itself; a rejected path becomes null and is answered below.
  const cwd = await writeTarget(asked || ctx.workspace, ctx).catch(() => null)
  if (cwd === null) return fail(`cwd must stay inside the workspace: ${asked}`)
  if (!(await isFolder(cwd))) return fail(`cwd does not exist or is not a directory: ${cwd}`)

  const packages = Array.isArray(args.packages)
    ? args.packages.map((each) => asString(each).trim()).filter(Boolean)
    : []
  // The names are tested before the cut to 40, so a single bad one refuses the whole call: of "ok"
  // and "a==1", neither is installed.
  const refused = packages.filter((each) => !PACKAGE_NAME.test(each))
  if (refused.length > 0)
    return fail(
      `Refused package name(s): ${refused.join(', ')} — names may only contain [A-Za-z0-9@/._~^-], and none begins with "-" or "~".`,
    )
  // Of 42 names, the first 40 go into the command and the last 2 are only reported.
  const [now, later] = [packages.slice(0, MAX_PACKAGES), packages.slice(MAX_PACKAGES)]

  const dev = args.dev === true
  // Null can come from pip alone, when it has neither names nor a requirements.txt.
  const command =
    now.length > 0 ? [manager.add(dev), ...now.map(asWord)].join(' ') : await manager.all(cwd, dev)
  if (command === null)
    return fail(
      'pip: no packages given and no requirements.txt in the target directory — nothing to install.',
    )

  const run = await approveAndRunCaptured(command, ctx, {
    title: 'Install dependencies',
    timeoutMs: DOCTOR_BUILD_TIMEOUT_MS,
    maxOutput: MAX_OUTPUT,
    cwd,
  })
  // An object with "ok" is a finished outcome without an exit code, so it goes back unchanged.
  if ('ok' in run) return run
  const { exitCode } = run
  const shaped = shapeLogOutput(ctx.sessionId, 'env_install', run.output, exitCode)
  // A failure shows up to 3000 characters of the end, a success only 1200.
  if (exitCode !== 0)
    return fail(
      `env_install FAILED (exit ${exitCode}) — nothing was silently faked.\n${shaped.slice(-3000)}\nCheck the network/registry error above (offline? wrong package name? permissions?) and retry.`,
    )
  const left =
    later.length > 0 ? `NOT installed, at most ${MAX_PACKAGES} at a time: ${later.join(', ')}\n` : ''
  return ok(
    `Installed via ${name} in ${cwd} (exit 0).\n${shaped.slice(-1200)}\n${left}Re-run env_probe if a new runtime/tool was added.`,
  )
}

/** The shell of Windows takes a "^" for itself, and another version would be installed. */
const asWord = (name: string): string =>
  process.platform === 'win32' && name.includes('^') ? `"${name}"` : name
