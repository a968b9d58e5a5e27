import { opendir, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../shared/base/isRecord.ts'
import { parseRecord } from '../../shared/base/parseRecord.ts'
import { folderText } from './files/folderFile.ts'

export interface ProjectTests {
  /** A shell command line for the project's folder. */
  command: string
  /** What runs them in the end; null when a script doesn't tell. */
  runner: TestRunner | null
}

export type TestRunner = 'vitest' | 'jest' | 'mocha' | 'node' | 'pytest' | 'cargo' | 'go' | 'make'

interface Way extends ProjectTests {
  fits(project: Project): boolean | Promise<boolean>
}

interface Project {
  folder: string
  /** What lies in the folder itself. */
  names: readonly string[]
}

/** How a project is tested, read from its files alone; null when they don't say. */
export async function detectProjectTestCommand(workspace: string): Promise<ProjectTests | null> {
  const scripts = parseRecord(folderText(workspace, 'package.json'))?.scripts
  for (const name of ['test:unit', 'test']) {
    const script = isRecord(scripts) ? scripts[name] : null
    if (isReal(script)) return { command: `npm run ${name}`, runner: runnerIn(script) }
  }
  const project = { folder: workspace, names: await readdir(workspace).catch(() => []) }
  for (const { command, runner, fits } of WAYS) if (await fits(project)) return { command, runner }
  return null
}

/** The first that fits holds. */
const WAYS: readonly Way[] = [
  { runner: 'vitest', command: 'npx vitest run', fits: holds(/^vitest\.config\.[cm]?[jt]s$/) },
  { runner: 'jest', command: 'npx jest', fits: holds(/^jest\.config\.(?:[cm]?[jt]s|json)$/) },
  {
    runner: 'pytest',
    command: `${process.platform === 'win32' ? 'python' : 'python3'} -m pytest -q`,
    fits: async (project) => namesPytest(project) || (await hasPythonTests(project)),
  },
  { runner: 'cargo', command: 'cargo test', fits: holds(/^Cargo\.toml$/) },
  { runner: 'go', command: 'go test ./...', fits: holds(/^go\.mod$/) },
  {
    runner: 'make',
    command: 'make test',
    fits: ({ folder }) => /^test[ \t]*::?(?!=)/m.test(folderText(folder, 'Makefile')),
  },
]

function holds(name: RegExp): Way['fits'] {
  return ({ names }) => names.some((each) => name.test(each))
}

/** `npm init` writes a script that only says that there is none. */
const isReal = (script: unknown): script is string =>
  typeof script === 'string' &&
  script.trim() !== '' &&
  !/^\s*echo\b[^&|;]*no test specified[^&|;]*(?:&&\s*exit\s+\d+\s*)?$/i.test(script)

/** Arguments behind a script's name go to its last command, so only that one counts. */
function runnerIn(script: string): TestRunner | null {
  const last = script.split(/[;&|]+/).at(-1) ?? ''
  return SCRIPT_RUNNERS.find(([, pattern]) => pattern.test(last))?.[0] ?? null
}

const SCRIPT_RUNNERS: readonly [TestRunner, RegExp][] = [
  ['vitest', /(?:^|[\s/])vitest(?=\s|$)/],
  ['jest', /(?:^|[\s/])(?:jest|react-scripts\s+test)(?=\s|$)/],
  ['mocha', /(?:^|[\s/])mocha(?=\s|$)/],
  ['pytest', /(?:^|[\s/])pytest(?=\s|$)/],
  // Behind its first file Node.js takes no more options.
  ['node', /(?:^|\s)node(?:\s+(?:--(?:import|require)\s+\S+|-\S+))*\s+--test(?:\s+-\S+)*\s*$/],
]

const PYTHON_TEST = /^(?:test_.*|.*_test|conftest)\.py$/

/** Files that many Python projects have; only this section says that pytest is used. */
const PYTEST_SECTIONS = {
  'pyproject.toml': '[tool.pytest',
  'setup.cfg': '[tool:pytest]',
  'tox.ini': '[pytest]',
}

const namesPytest = ({ folder, names }: Project): boolean =>
  names.some((name) => name === 'pytest.ini' || PYTHON_TEST.test(name)) ||
  Object.entries(PYTEST_SECTIONS).some(([name, section]) => folderText(folder, name).includes(section))

const MAX_ENTRIES = 2000

async function hasPythonTests({ folder, names }: Project): Promise<boolean> {
  for (const name of ['tests', 'test']) {
    if (names.includes(name) && (await holdsPythonTest(join(folder, name)))) return true
  }
  return false
}

async function holdsPythonTest(folder: string): Promise<boolean> {
  let seen = 0
  try {
    for await (const entry of await opendir(folder, { recursive: true })) {
      if (PYTHON_TEST.test(entry.name)) return true
      if (++seen === MAX_ENTRIES) return false
    }
  } catch {
    // A folder that can't be read shows no tests.
  }
  return false
}
