import { basename, dirname, join, relative } from 'node:path'
import { scriptCall } from '../../../platform/system/powershell.ts'
import { type ProgramOptions, type ProgramRun, runProgram } from '../../../services/shell/runProgram.ts'
import { sanitizeSpawnEnv } from '../../../services/shell/spawnEnv.ts'

/** The program of this system that packs and unpacks ZIP archives. */
export interface Archiver {
  packer: string
  unpacker: string
  /** Packs from the folder that it runs in. The archive will take the place of `old`, which is left out. */
  pack(archive: string, sources: string[], old: string, options: Place): Promise<ProgramRun>
  /** The names of the entries, a line each. */
  list(archive: string, options: Place): Promise<ProgramRun>
  /** Into an empty folder. */
  unpack(archive: string, folder: string, options: Place): Promise<ProgramRun>
  /** Exit codes that mean warnings. */
  warnings: readonly number[]
}

interface Place {
  cwd: string
  signal: AbortSignal
}

const ARCHIVE_TIMEOUT_MS = 300_000
const LIST_TIMEOUT_MS = 30_000

const run = (program: string, args: string[], options: Place & Partial<ProgramOptions>) =>
  runProgram(program, args, { timeoutMs: ARCHIVE_TIMEOUT_MS, ...options })

const infoZip: Archiver = {
  packer: 'zip',
  unpacker: 'unzip',
  pack(archive, sources, old, options) {
    const leftOut = [relative(options.cwd, old), old.slice(1)].map(escaped)
    const own = `*${escaped(basename(dirname(archive)))}/*`
    // Links stay links: what they lead to may lie outside.
    return run('zip', ['-qry', archive, ...sources, '-x', own, ...leftOut], options)
  },
  list: (archive, options) =>
    run('unzip', ['-Z1', literal(archive)], { ...options, timeoutMs: LIST_TIMEOUT_MS }),
  unpack: (archive, folder, options) => run('unzip', ['-qo', literal(archive), '-d', folder], options),
  warnings: [1],
}

/** A name as a pattern that fits nothing else. */
const escaped = (name: string): string => name.replace(/[\\[\]*?]/g, '\\$&')

/** The archive itself may be a pattern too, and then a backslash does not help. */
const literal = (archive: string): string =>
  join(dirname(archive), basename(archive).replace(/[[*?]/g, '[$&]'))

const powershell: Archiver = {
  packer: 'powershell.exe',
  unpacker: 'powershell.exe',
  pack: (archive, sources, _old, options) =>
    script('Compress-Archive -LiteralPath $given.sources -DestinationPath $given.archive -Force', options, {
      archive,
      sources,
    }),
  list: (archive, options) =>
    script(
      `Add-Type -AssemblyName System.IO.Compression.FileSystem
      $zip = [IO.Compression.ZipFile]::OpenRead($given.archive)
      try { $zip.Entries | ForEach-Object FullName } finally { $zip.Dispose() }`,
      { ...options, timeoutMs: LIST_TIMEOUT_MS },
      { archive },
    ),
  unpack: (archive, folder, options) =>
    script('Expand-Archive -LiteralPath $given.archive -DestinationPath $given.folder -Force', options, {
      archive,
      folder,
    }),
  warnings: [],
}

function script(text: string, options: Place & Partial<ProgramOptions>, given: object): Promise<ProgramRun> {
  const { args, env } = scriptCall(text, given)
  return run('powershell.exe', ['-NonInteractive', ...args], { ...options, env: sanitizeSpawnEnv(env) })
}

export const archiver = process.platform === 'win32' ? powershell : infoZip
