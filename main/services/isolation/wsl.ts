/*
 * Runs commands through `wsl.exe` in bash. A job's Windows folder is first translated to its place
 * under `/mnt`; if that fails, nothing is started. Otherwise a script changes to that folder and
 * then runs the command.
 */
import { win32 } from 'node:path'
import { platform } from '../../platform/index.ts'
import { type IsolationProfile, inOneStream, notRun, runRedacted } from './profile.ts'

/** The Linux that Windows brings along, in its default distribution. */
export const wslProfile: IsolationProfile = {
  async health(signal) {
    if (process.platform !== 'win32')
      return {
        available: false,
        detail: 'WSL only exists on Windows',
        hint: 'use the docker profile on Linux/macOS',
      }
    const options = { cwd: platform().paths.home(), timeoutMs: 20_000, signal }
    const { output, exitCode, ended } = await runRedacted('wsl.exe', ['--status'], options)
    if (exitCode === 0) return { available: true, detail: 'WSL default distro available' }
    // `failed` means that the program could not be started, so its output holds the reason;
    // otherwise its exit code is all there is to tell.
    const detail = ended === 'failed' ? `wsl.exe not found: ${output.trim()}` : `wsl.exe exit ${exitCode}`
    return { available: false, detail, hint: 'run: wsl --install' }
  },

  async run({ command, folder, timeoutMs, signal }) {
    const place = windowsToWslPath(folder)
    if (place === null)
      return notRun(
        'wsl:path',
        `WSL PATH ERROR: Cannot translate "${folder}" to a WSL path. Use a Windows drive path such as C:\\work\\project.\nCommand NOT executed.`,
      )
    // Without `|| exit` the command would run in the wrong folder when `cd` fails. A quote in the
    // path closes the string, adds an escaped quote and opens it again: `it's` becomes
    // `'it'\''s'`.
    const script = `cd '${place.replaceAll("'", "'\\''")}' || exit\n${inOneStream(command)}`
    const options = { cwd: folder, timeoutMs, signal }
    const { output, exitCode, ended } = await runRedacted('wsl.exe', ['-e', 'bash', '-lc', script], options)
    // A command that timed out or was aborted still counts as run, with the exit code -1.
    return { ran: ended !== 'failed', output, exitCode, via: 'wsl' }
  },
}

/** Null for a path that lies on no drive, such as a share. */
export function windowsToWslPath(folder: string): string | null {
  // `C:\work\a` becomes `C:/work/a`, then `/mnt/c/work/a`. The drive letter is lowered because WSL
  // mounts drives that way.
  const [, drive, rest] = /^([a-z]):\/(.*)$/is.exec(win32.resolve(folder).replaceAll('\\', '/')) ?? []
  return drive === undefined ? null : `/mnt/${drive.toLowerCase()}/${rest}`
}
