import { tmpdir } from 'node:os'
import { runProgram } from './runProgram.ts'

let python: Promise<string | null> | undefined

/** The command that starts Python 3, looked for once in the life of the program; null when there is none. */
export function pickPython(): Promise<string | null> {
  python ??= findPython()
  return python
}

async function findPython(): Promise<string | null> {
  for (const program of ['python3', 'python']) {
    // Python 2 knows no `-I`.
    if (await succeeds(program, ['-I', '--version'], 5000)) return program
  }
  return null
}

/** A program given with `-c` would also find modules in the folder that it runs in. */
const IMPORT = 'import importlib, sys; del sys.path[0]; importlib.import_module(sys.argv[1])'

/** Whether Python scripts can import the module. */
export async function pythonModuleAvailable(module: string): Promise<boolean> {
  const program = await pickPython()
  return program !== null && succeeds(program, ['-c', IMPORT, module], 10_000)
}

const succeeds = async (program: string, args: string[], timeoutMs: number): Promise<boolean> =>
  (await runProgram(program, args, { cwd: tmpdir(), timeoutMs })).code === 0
