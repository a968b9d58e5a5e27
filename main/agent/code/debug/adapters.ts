import { createServer } from 'node:net'
import { platform } from '../../../platform/index.ts'
import { programPath } from '../../../services/shell/programPath.ts'
import { pickPython, pythonModuleAvailable } from '../../../services/shell/python.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { sanitizeSpawnEnv } from '../../../services/shell/spawnEnv.ts'
import { builtScript } from '../built.ts'
import type { DebugKind } from './evidence.ts'

const INSTALL_MS = 120_000

/** The command that has to run before a program of this kind can be debugged; null when all is there. */
export async function missingAdapter(kind: DebugKind): Promise<string | null> {
  if (kind === 'node' || (await pythonModuleAvailable('debugpy'))) return null
  return `${(await pickPython()) ?? 'python3'} -m pip install debugpy`
}

/** Installs what is missing. */
export async function ensureAdapter(kind: DebugKind): Promise<{ ok: boolean; detail: string }> {
  if (kind === 'node') return { ok: true, detail: '' }
  const python = await pickPython()
  if (python === null) return { ok: false, detail: 'Python 3 is not installed' }
  if (await pythonModuleAvailable('debugpy')) return { ok: true, detail: 'debugpy present' }
  // In a project's folder, pip would import files of the project.
  const run = await runProgram(python, ['-m', 'pip', 'install', '--quiet', 'debugpy'], {
    cwd: platform().paths.home(),
    timeoutMs: INSTALL_MS,
  })
  if (run.code === 0) return { ok: true, detail: 'debugpy installed (pip)' }
  const output = (run.stdout + run.stderr).trim().slice(-200)
  return { ok: false, detail: `debugpy install failed: ${output || `exit code ${run.code}`}` }
}

interface SpawnSpec {
  file: string
  args: string[]
  env: NodeJS.ProcessEnv
}

/** As `-m debugpy`, which would also take the modules that debugpy needs from the folder: a `json.py` there ends it. */
const RUN_DEBUGPY = `import sys
sys.path = [folder for folder in sys.path if folder]
import runpy
runpy.run_module('debugpy', run_name='__main__', alter_sys=True)`

/** How the adapter is started. Nothing of it passes through a shell. */
export async function buildAdapterSpawnSpec(
  kind: DebugKind,
  program: string,
  port: number,
  args: readonly string[],
): Promise<SpawnSpec> {
  if (kind === 'node') {
    // Node.js 20 keeps its WebSocket behind a switch, and warns of it.
    const switches = 'WebSocket' in globalThis ? [] : ['--no-warnings', '--experimental-websocket']
    const script = builtScript('debugAdapter')
    return {
      file: process.execPath,
      args: [...switches, script, String(port), '127.0.0.1'],
      env: sanitizeSpawnEnv(),
    }
  }
  return {
    file: programPath((await pickPython()) ?? 'python3'),
    args: [
      ...['-c', RUN_DEBUGPY, '--listen', `127.0.0.1:${port}`, '--wait-for-client'],
      // Each process that the program starts would wait for a client of its own, and the program for them.
      ...['--configure-subProcess', 'False'],
      ...[program, ...args],
    ],
    // Its warning would stand among what the program complains about.
    env: sanitizeSpawnEnv({ PYDEVD_DISABLE_FILE_VALIDATION: '1' }),
  }
}

/** A port of this machine that nobody listens on. */
export function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => {
      const address = server.address()
      const port = typeof address === 'object' ? address?.port : 0
      server.close(() => (port ? resolve(port) : reject(new Error('no free port'))))
    })
  })
}
