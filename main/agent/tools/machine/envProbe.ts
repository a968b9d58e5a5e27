/*
 * Asks a fixed list of programs for their versions and writes the answers into one text report,
 * together with figures of the system and the desktop. Reports are kept in memory by workspace.
 * The first call for a workspace waits for the probing; later calls answer from memory, and once
 * the half hour has passed one of them also starts a renewal in the background.
 */
import os from 'node:os'
import { pythonModuleAvailable } from '../../../services/shell/python.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { inMegabytes } from './systemInfo.ts'

const ENV_PROBE_TTL_MS = 30 * 60_000

/**
 * Python and pip go by different command names on Windows and elsewhere; the installer takes the
 * name of pip from here, so that both speak of the same program.
 */
const onWindows = process.platform === 'win32'
export const PIP_EXE = onWindows ? 'pip' : 'pip3'

/** By workspace. */
const reports = new Map<string, { at: number; text: string }>()

/** What there is on this machine to work with. */
export async function envProbe(_args: ToolArgs, { workspace }: ToolContext): Promise<ToolOutcome> {
  const known = reports.get(workspace)
  if (!known) return ok(await renew(workspace))
  // The age counts from the end of the last probing, or from the moment a renewal was started.
  const age = Date.now() - known.at
  if (age < ENV_PROBE_TTL_MS) return ok(`${known.text}\n[cached ${Math.round(age / 1000)}s ago — TTL 30min]`)
  // Twenty programs take seconds to answer: the old report goes out at once, and counts until the new one is there.
  reports.set(workspace, { ...known, at: Date.now() })
  // Not awaited, so the caller gets the old text now; the new report replaces it in the map when
  // it is done. The fresh time set above keeps calls made meanwhile from starting another round.
  void renew(workspace)
  return ok(known.text)
}

/**
 * Stores the report only once it is complete, with the time at which it was finished.
 */
async function renew(workspace: string): Promise<string> {
  const text = await machineReport()
  reports.set(workspace, { at: Date.now(), text })
  return text
}

/** A program that is missing or hangs costs its own field, never the report. */
const PROBES = {
  npm: ['npm', '--version'],
  pnpm: ['pnpm', '--version'],
  yarn: ['yarn', '--version'],
  bun: ['bun', '--version'],
  python: [onWindows ? 'python' : 'python3', '--version'],
  pip: [PIP_EXE, '--version'],
  poetry: ['poetry', '--version'],
  git: ['git', '--version'],
  docker: ['docker', '--version'],
  cargo: ['cargo', '--version'],
  go: ['go', 'version'],
  java: ['java', '-version'],
  dotnet: ['dotnet', '--version'],
  ffmpeg: ['ffmpeg', '-version'],
  ffprobe: ['ffprobe', '-version'],
  xdotool: ['xdotool', '--version'],
  rg: ['rg', '--version'],
  powershell: ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', 'Write-Output ok'],
}

/**
 * Ties the names used in the report to the table, so a misspelt program fails the type check.
 */
type Probe = keyof typeof PROBES

async function machineReport(): Promise<string> {
  // The versions come first and the three modules after them, in the order in which they are
  // destructured.
  const [versions, pptx, docx, openpyxl] = await Promise.all([
    versionsOf(Object.entries(PROBES)),
    ...['pptx', 'docx', 'openpyxl'].map(pythonModuleAvailable),
  ])
  // A missing version is shown as a dash, while the yes/no fields accept a string of whatever
  // content.
  const version = (name: Probe) => versions.get(name) ?? '—'
  const has = (name: Probe) => yesNo(typeof versions.get(name) === 'string')
  return [
    `os: ${process.platform} ${os.release()} (${process.arch})  cpus: ${os.cpus().length}  mem: ${inMegabytes(os.totalmem())} MB`,
    `node: ${process.version}  npm: ${version('npm')}  pnpm: ${version('pnpm')}  yarn: ${version('yarn')}  bun: ${version('bun')}`,
    `python: ${has('python')}  pip: ${has('pip')}  poetry: ${has('poetry')}`,
    `git: ${has('git')}  docker: ${has('docker')}`,
    `rust/cargo: ${has('cargo')}  go: ${has('go')}  java: ${has('java')}  dotnet: ${has('dotnet')}`,
    `ffmpeg: ${has('ffmpeg')}  ffprobe: ${has('ffprobe')}  xdotool: ${has('xdotool')}  (media_ffmpeg / desktop_control)`,
    `rg: ${has('rg')}  (search_grep engine — js-walker fallback)`,
    `python modules: python-pptx ${yesNo(pptx)}  python-docx ${yesNo(docx)}  openpyxl ${yesNo(openpyxl)}  (for scripts of your own — pptx_make / docx_make / xlsx_make need none)`,
    'sqlite: node:sqlite no (sqlite_query falls back to python3 sqlite3)',
    `desktop: ${desktopFacts(process.platform, process.env, has)}`,
  ].join('\n')
}

async function versionsOf(probes: [name: string, command: string[]][]): Promise<Map<string, string | null>> {
  // Splits an entry into program and arguments: "go" with "version" becomes versionOf('go',
  // ['version']).
  const ask = async ([name, [program = '', ...args]]: (typeof probes)[number]) =>
    [name, await versionOf(program, args)] as const
  return new Map(await Promise.all(probes.map(ask)))
}

const yesNo = (is: boolean | undefined): string => (is ? 'yes' : 'no')

/**
 * Takes system and environment as arguments, so each platform's line can be produced on another
 * one.
 */
export function desktopFacts(
  system: string,
  { DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv,
  has: (program: 'powershell' | 'xdotool') => string,
): string {
  if (system === 'win32') return `powershell ${has('powershell')} (desktop_control ready)`
  if (system !== 'linux') return 'gui (macOS — desktop_control not implemented; screenshot only)'
  // An empty DISPLAY counts as unset, and xdotool is mentioned only where there is a display for
  // it.
  return [
    `DISPLAY=${DISPLAY || '(unset — headless)'}`,
    WAYLAND_DISPLAY ? ` wayland=${WAYLAND_DISPLAY}` : '',
    DISPLAY ? ` xdotool ${has('xdotool')}` : ' — desktop_control needs an X display (DISPLAY is unset)',
  ].join('')
}
