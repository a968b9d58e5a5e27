/*
 * Supports Windows Sandbox as far as a program without its screen can: it tells whether the
 * sandbox is installed, and for a command it writes a `.wsb` configuration into the app's own data
 * folder. The answer comes from `notRun`, so a caller gets `ran: false` and the exit code -1
 * together with the path that the user can open.
 */
import { access, mkdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { escapeHtml } from '../../../shared/base/text.ts'
import { platform } from '../../platform/index.ts'
import { type IsolationProfile, notRun } from './profile.ts'

/** A desktop of its own, which the user opens by hand. Nothing comes back from it, so no command ever runs there. */
export const sandboxProfile: IsolationProfile = {
  async health() {
    if (process.platform !== 'win32')
      return {
        available: false,
        detail: 'Windows Sandbox only exists on Windows Pro/Enterprise',
        hint: 'use the docker profile',
      }
    // Only looks for the program on the disk; nothing is started to find out.
    return access('C:\\Windows\\System32\\WindowsSandbox.exe').then(
      () => ({ available: true, detail: 'Windows Sandbox installed' }),
      () => ({
        available: false,
        detail: 'WindowsSandbox.exe not found',
        hint: 'enable "Windows Sandbox" in Windows Features (Pro/Enterprise)',
      }),
    )
  },

  async run({ folder, networkMode }) {
    const isol = join(platform().paths.userData(), 'isol')
    const path = join(isol, `varova-sandbox-${Date.now()}.wsb`)
    // Must come before the write, which does not create folders. With `recursive` a folder that is
    // already there is no error.
    await mkdir(isol, { recursive: true })
    await writeFile(path, sandboxConfig(folder, networkMode))
    const network = networkMode === 'none' ? 'without networking' : 'with networking'
    return notRun(
      'winsandbox:staged',
      `WINDOWS SANDBOX is a visual profile: the command was staged in ${path} (workspace mapped ${network}, discarded on close).\nWindows Sandbox cannot stream output back to the agent, so Varova did NOT run it and reports no fake result. Open ${basename(path)} to run it, or use the docker/wsl profile for command execution.`,
    )
  },
}

/**
 * Runs inside the sandbox as its built-in user. `/K` keeps the window open after `dir` has listed
 * the desktop.
 */
const LOGON_COMMAND = 'cmd /c start cmd /K "cd /d C:\\Users\\WDAGUtilityAccount\\Desktop && dir"'

/**
 * Folder and logon command are escaped because both may hold characters that XML reserves: `R&D`
 * must be written as `R&amp;D`. Only the mode `none` turns networking off; `bridge` or another
 * word gives `Default`.
 */
export const sandboxConfig = (folder: string, networkMode: string): string => `<Configuration>
  <MappedFolders>
    <MappedFolder>
      <HostFolder>${escapeHtml(folder)}</HostFolder>
      <ReadOnly>false</ReadOnly>
    </MappedFolder>
  </MappedFolders>
  <Networking>${networkMode === 'none' ? 'Disable' : 'Default'}</Networking>
  <vGPU>Disable</vGPU>
  <AudioInput>Disable</AudioInput>
  <ClipboardRedirection>Disable</ClipboardRedirection>
  <ProtectedClient>Enable</ProtectedClient>
  <LogonCommand>
    <Command>${escapeHtml(LOGON_COMMAND)}</Command>
  </LogonCommand>
</Configuration>
`
