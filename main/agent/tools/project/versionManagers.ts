/*
 * Finds the language versions that nvm, conda, rbenv and pyenv have installed, and tells how to
 * choose one of them. Each entry of the table pairs a lookup with either a version file or a
 * command prefix. nvm is looked up in its folders on disk, the others by running their program in
 * the workspace. All lookups keep one contract: null means that the manager is missing, an empty
 * list that it has no versions, and an error that its answer made no sense.
 */
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { type ProgramRun, runProgram } from '../../../services/shell/runProgram.ts'
import { shQuote } from '../../toolkit/quoting.ts'

export interface Installed {
  /** What the manager calls it. */
  version: string
  isActive: boolean
  /** What is in it, where the name doesn't tell. */
  note?: string
}

interface Manager {
  name: 'nvm' | 'conda' | 'rbenv' | 'pyenv'
  language: string
  install: string
  /** From old to new; null when the manager isn't there. */
  versions(workspace: string): Promise<Installed[] | null>
}

/**
 * A manager has either `file` or `prefix`, so a caller has to test which one is there before using
 * it.
 */
export type VersionManager = Manager &
  /** The file in a folder that names its version, or what has to stand before a command. */
  ({ file: string } | { prefix(version: string): string })

export const VERSION_MANAGERS: readonly VersionManager[] = [
  {
    name: 'nvm',
    language: 'Node.js',
    install: 'see https://github.com/nvm-sh/nvm#installing-and-updating',
    versions: nvmVersions,
    // Ends with `&&`, so the command put behind it runs in the same shell, and only if `nvm use`
    // has succeeded.
    prefix: (version) => `. ${shQuote(join(nvmFolder(), 'nvm.sh'))} && nvm use ${shQuote(version)} &&`,
  },
  {
    name: 'conda',
    language: 'Python',
    install: 'see https://docs.conda.io/projects/conda/en/latest/user-guide/install/index.html',
    versions: condaEnvironments,
    prefix: (version) => `conda run --no-capture-output -n ${shQuote(version)}`,
  },
  {
    name: 'rbenv',
    language: 'Ruby',
    install: 'see https://github.com/rbenv/rbenv#installation',
    versions: (workspace) => listedBy('rbenv', workspace),
    file: '.ruby-version',
  },
  {
    name: 'pyenv',
    language: 'Python',
    install: 'see https://github.com/pyenv/pyenv#installation',
    versions: (workspace) => listedBy('pyenv', workspace),
    file: '.python-version',
  },
]

const nvmFolder = (): string => process.env.NVM_DIR || join(homedir(), '.nvm')

/** It is no program, only a function of the user's shell. */
async function nvmVersions(): Promise<Installed[] | null> {
  // A missing folder and one without `nvm.sh` both count as not installed, since the prefix has to
  // load that script.
  const names = await readdir(nvmFolder()).catch(() => null)
  if (!names?.includes('nvm.sh')) return null
  // Without this folder nvm is there but has no versions, hence an empty list and not null. The
  // numeric sort below puts v9.1.0 before v10.0.0, which a plain text sort would turn round.
  const folders = await readdir(join(nvmFolder(), 'versions/node')).catch(() => [])
  return folders
    .filter((name) => /^v\d/.test(name))
    .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }))
    .map((name) => ({
      version: name.slice(1),
      isActive: (process.env.PATH ?? '').includes(join('versions/node', name, 'bin')),
    }))
}

async function condaEnvironments(workspace: string): Promise<Installed[] | null> {
  const run = await ask('conda', ['env', 'list', '--json'], workspace)
  if (!run) return null
  const folders = parseRecord(run.stdout)?.envs
  if (!Array.isArray(folders)) throw unreadable('conda env list', run)
  return Promise.all(
    folders.map(String).map(async (folder, at) => {
      // The installed packages are read from file names: `python-3.11.4-h1.json` gives 3.11.4,
      // while `python-dateutil-2.8.2-0.json` doesn't match, as a digit must follow the first
      // hyphen. An environment without Python gets no note.
      const packages = await readdir(join(folder, 'conda-meta')).catch(() => [])
      const python = packages.map((name) => /^python-([\d.]+)-/.exec(name)?.[1]).find(Boolean)
      return {
        version: at === 0 ? 'base' : basename(folder),
        isActive: process.env.CONDA_PREFIX === folder,
        ...(python && { note: `Python ${python}` }),
      }
    }),
  )
}

async function listedBy(program: 'rbenv' | 'pyenv', workspace: string): Promise<Installed[] | null> {
  const run = await ask(program, ['versions', '--bare'], workspace)
  if (!run) return null
  if (run.code !== 0) throw unreadable(`${program} versions`, run)
  // Asked in the workspace, because a version file there decides the answer. Several versions can
  // be active at once, joined by colons: `3.12.1:3.11.7` marks both.
  const active = (await ask(program, ['version-name'], workspace))?.stdout.trim().split(':') ?? []
  const versions = run.stdout.split(/\r?\n/).map((line) => line.trim())
  return versions.filter(Boolean).map((version) => ({ version, isActive: active.includes(version) }))
}

/** Null when the program isn't installed. */
async function ask(program: string, args: string[], cwd: string): Promise<ProgramRun | null> {
  // Only a run that ended as failed becomes null. A program that ran and exited with another code
  // than 0 still comes back, so callers have to look at the code or the output themselves.
  const run = await runProgram(program, args, { cwd, timeoutMs: 15_000 })
  return run.ended === 'failed' ? null : run
}

const unreadable = (call: string, { stdout, stderr }: ProgramRun): Error =>
  new Error(`"${call}" gave an answer that could not be read: ${(stdout + stderr).slice(-1500)}`)
