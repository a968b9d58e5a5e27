import { bool, int, list, obj, oneOf, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

export const COMMAND_TOOLS = {
  run_command: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use for shell commands that EXIT by themselves, such as builds, tests, git and one-shot scripts: returns the captured output (stdout and stderr) with the exit code. Do NOT use it for servers or watchers (run_background) or to read files (read_file). cwd defaults to the workspace and may be absolute or workspace-relative. Example: {command:"npm test", cwd:"/abs/project", timeout_seconds:120}.',
    parameters: obj(
      {
        command: str('The command line to execute.'),
        timeout_seconds: int('Timeout in seconds (default 120, max 600).'),
        cwd: str(
          'Optional working directory (absolute or workspace-relative; default workspace). Must exist.',
        ),
      },
      ['command'],
    ),
  },
  run_background: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use to start a process that KEEPS RUNNING, such as a development server, watcher or tunnel: returns its process id at once, without waiting. Read its output with process_output and stop it with stop_process. Do NOT use it for one-shot commands (run_command). Example: {command:"npm run dev", cwd:"/abs/project"}.',
    parameters: obj(
      {
        command: str('The command line to start, e.g. "npm run dev".'),
        cwd: str('Working directory inside the workspace (default: workspace root).'),
      },
      ['command'],
    ),
  },
  process_output: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use to read the NEW output of a process started with run_background: server logs, build progress, the exit code and any local URLs it printed. Do NOT use it for a finished command, whose output came back with the call (run_command). Example: {id:"…", tail_chars:6000}, where the id comes from run_background.',
    parameters: obj(
      {
        id: str('Process id returned by run_background.'),
        tail_chars: int('Max characters to return (default 6000, max 40000).'),
      },
      ['id'],
    ),
  },
  stop_process: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use to end a background process that YOU started, together with its whole process tree. Do NOT use it for other processes of the machine (process_kill). Example: {id:"…"}.',
    parameters: obj({ id: str('Process id returned by run_background.') }, ['id']),
  },
  process_list: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use for a READ-ONLY list of the running processes with name, memory and PID, optionally filtered. Do NOT expect it to end anything (process_kill). Example: {filter:"node"}.',
    parameters: obj({
      filter: str('Optional case-insensitive substring to filter processes by (e.g. "node", "chrome").'),
    }),
  },
  process_kill: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use to end a process by PID, or else by its exact image name. DESTRUCTIVE: confirm with the user unless they asked for it explicitly. Do NOT use it for your own background jobs (stop_process). Example: {pid:12345}.',
    parameters: obj({
      pid: int('Process ID to terminate (preferred).'),
      name: str('Exact process/image name to terminate when pid is unknown (e.g. "node.exe").'),
    }),
  },
  port_probe: {
    kind: 'exec',
    profile: 'core',
    description:
      "Read-only list of the listening TCP ports with the PIDs that own them; with port it answers only whether that port is in use or free. On Linux it reads the kernel's TCP table, elsewhere it asks ss, netstat or lsof.",
    parameters: obj({ port: int('Optional specific port to check (1-65535).') }),
  },
  archive_create: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Create a zip archive from files/directories (Compress-Archive on Windows, zip elsewhere). Paths are absolute or workspace-relative.',
    parameters: obj(
      {
        paths: list({ type: 'string' }, 'Files/directories to include.'),
        dest: str('Destination .zip path (created/overwritten).'),
      },
      ['paths', 'dest'],
    ),
  },
  archive_extract: {
    kind: 'exec',
    profile: 'workflow',
    description:
      "Extract a zip archive into destDir (Expand-Archive on Windows, unzip elsewhere). destDir defaults to the archive's folder.",
    parameters: obj(
      {
        archive: str('Path to the .zip archive.'),
        destDir: str('Extraction target directory (created if missing).'),
      },
      ['archive'],
    ),
  },
  env_install: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Install dependencies into the workspace: npm, pnpm, yarn or bun packages, optionally as development dependencies, or pip packages or a requirements file. It asks for approval, has a ten-minute limit, and reports network and registry failures plainly with the end of the error output. Use it before you blame a missing module.',
    parameters: obj(
      {
        manager: oneOf(['npm', 'pnpm', 'yarn', 'bun', 'pip'], 'Package manager'),
        packages: list(
          { type: 'string' },
          'Package names. With none, npm installs from the package manifest and pip from requirements.txt when that file is present',
        ),
        dev: bool('npm: save the packages as development dependencies (--save-dev)'),
        cwd: str('Folder inside the workspace (default: the workspace root)'),
      },
      ['manager'],
    ),
  },
  env_manager: {
    kind: 'exec',
    profile: 'workflow',
    description:
      'Find the language version managers present (nvm for Node, conda, rbenv for Ruby, pyenv for Python). list reports which exist, their installed versions and the active one; use switches a version and says how far the switch reaches: with nvm or conda only the shell in which it ran, with rbenv or pyenv a local version file. Gives install hints when no manager exists.',
    parameters: obj(
      {
        action: oneOf(['list', 'use'], 'list is read-only and the default choice; use needs approval'),
        manager: oneOf(['nvm', 'conda', 'rbenv', 'pyenv'], 'Version manager; needed for use'),
        version: str('Version to switch to, such as 20 or 3.12; needed for use'),
      },
      ['action'],
    ),
  },
} satisfies Record<string, ToolRow>
