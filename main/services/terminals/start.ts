import { type ChildProcess, spawn } from 'node:child_process'
import { programPath } from '../shell/programPath.ts'
import { sanitizeSpawnEnv } from '../shell/spawnEnv.ts'
import { marker } from './marker.ts'

interface ShellStart {
  program: string
  args: string[]
  env?: Record<string, string>
  /** The argument reaches the shell as it stands. */
  verbatim?: true
}

/**
 * The command is handed over beside the script, never in it: whatever it leaves open, a quote or a here-document, it
 * cannot swallow the marker behind it.
 */
const POSIX = `exec 2>&1; cd "$1" 2>/dev/null; c=$2; set --; eval "$c"
c=$?; printf '\\n${marker('%s', '%s')}' "$(pwd)" "$c"`

const POWERSHELL = [
  '$c = $env:VAROVA_COMMAND; Remove-Item Env:VAROVA_COMMAND',
  'try { Invoke-Expression $c } catch { $_ | Out-String }',
  '$e = $LASTEXITCODE; if ($null -eq $e) { $e = 0 }',
  '$m = [char]1; $m + "CWD:" + (Get-Location).Path + $m + "EC:" + $e + $m',
].join('; ')

type Starts = (command: string, cwd: string) => ShellStart

const bash =
  (program: string): Starts =>
  (command, cwd) => ({ program, args: ['-c', POSIX, 'bash', cwd, command] })

const powershell =
  (program: string): Starts =>
  (command) => ({
    program,
    args: ['-NoProfile', '-NonInteractive', '-Command', POWERSHELL],
    env: { VAROVA_COMMAND: command },
  })

const cmd: Starts = (command) => ({
  program: 'cmd.exe',
  // Read when the command has ended, which "%CD%" would not be.
  args: [`/d /s /v:on /c "${command} & echo ${marker('!CD!', '!ERRORLEVEL!')}"`],
  verbatim: true,
})

/** Without "--exec" a shell of its own would read the script first. */
const wsl: Starts = (command, cwd) => ({
  program: 'wsl.exe',
  args: ['--cd', cwd, '--exec', 'bash', '-c', POSIX, 'bash', cwd, command],
})

const WINDOWS: Record<string, Starts> = {
  powershell: powershell('powershell.exe'),
  pwsh: powershell('pwsh'),
  bash: bash('bash.exe'),
  wsl,
}

/** How a command is started in the shell that the user has chosen. */
export function shellStart(
  shell: string,
  command: string,
  cwd: string,
  system = process.platform,
): ShellStart {
  if (system === 'win32') return (WINDOWS[shell] ?? cmd)(command, cwd)
  return (shell === 'pwsh' ? powershell('pwsh') : bash('/bin/bash'))(command, cwd)
}

export function startShell(shell: string, command: string, cwd: string): ChildProcess {
  const { program, args, env, verbatim = false } = shellStart(shell, command, cwd)
  return spawn(programPath(program), args, {
    cwd,
    env: sanitizeSpawnEnv({ TERM: 'xterm-256color', FORCE_COLOR: '1', ...env }),
    detached: process.platform !== 'win32',
    windowsHide: true,
    windowsVerbatimArguments: verbatim,
  })
}
