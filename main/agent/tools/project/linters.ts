import { existsSync, readdirSync } from 'node:fs'
import { extname, join } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { folderText } from '../../../services/files/folderFile.ts'
import { isFolder } from '../../../services/files/isFolder.ts'
import { collectFiles } from '../../../services/files/search/walk.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { embedPathArg } from '../../toolkit/quoting.ts'

interface Project {
  folder: string
  /** What is to be looked at, from the folder. */
  path: string
}

interface Linter {
  language: 'script' | 'python' | 'rust'
  /** Null when the project or the machine doesn't have it. */
  command(project: Project): string | null | Promise<string | Part | null>
  /** How its findings stand in its output: each match is one, or as many as it says. */
  errors: RegExp
  warnings: RegExp
}

/** A command line that doesn't look at everything, and what it leaves out. */
interface Part {
  command: string
  note: string
}

const LINT_PY_FILES_CAP = 50

/** In the order in which they are tried. Nothing that lies in the workspace is started to find out. */
const LINTERS: readonly Linter[] = [
  {
    language: 'script',
    command: ({ folder, path }) =>
      hasEslintConfig(folder) ? ownProgram(folder, 'eslint', embedPathArg(path)) : null,
    errors: /\((\d+) errors?, /g,
    warnings: /, (\d+) warnings?\)/g,
  },
  {
    language: 'script',
    command: ({ folder }) =>
      existsSync(join(folder, 'tsconfig.json')) ? ownProgram(folder, 'tsc', '--noEmit') : null,
    errors: /\berror TS\d+: /g,
    warnings: /\bwarning TS\d+: /g,
  },
  {
    language: 'python',
    command: (project) => onPythonFiles('ruff check', project),
    errors: /^Found (\d+) errors?/gm,
    warnings: /^warning: /gm,
  },
  {
    language: 'python',
    command: (project) => onPythonFiles('flake8', project),
    errors: /:\d+:\d+: [EF]\d+ /g,
    warnings: /:\d+:\d+: (?![EF]\d)[A-Z]+\d+ /g,
  },
  {
    language: 'rust',
    command: async ({ folder }) =>
      existsSync(join(folder, 'Cargo.toml')) && (await versionOf('cargo')) ? 'cargo clippy' : null,
    errors: /^error(?:\[\w+\])?: .*\n\s*-->/gm,
    warnings: /^warning(?:\[\w+\])?: .*\n\s*-->/gm,
  },
]

/** The first linter that is there, and the command that has it look at the path. */
export async function findLinter(project: Project): Promise<(Part & { linter: Linter }) | null> {
  const language = LANGUAGES[extname(project.path).toLowerCase()]
  for (const linter of LINTERS) {
    const found = language && language !== linter.language ? null : await linter.command(project)
    if (found !== null)
      return { linter, ...(typeof found === 'string' ? { command: found, note: '' } : found) }
  }
  return null
}

/** A folder may hold any language. */
const LANGUAGES: Record<string, Linter['language']> = {
  ...Object.fromEntries(
    '.js .jsx .mjs .cjs .ts .tsx .mts .cts .vue'.split(' ').map((end) => [end, 'script']),
  ),
  '.py': 'python',
  '.rs': 'rust',
}

function hasEslintConfig(folder: string): boolean {
  const isConfig = /^(?:eslint\.config\.[cm]?[jt]s|\.eslintrc(?:\.(?:c?js|json|ya?ml))?)$/
  return (
    readdirSync(folder).some((name) => isConfig.test(name)) ||
    parseRecord(folderText(folder, 'package.json'))?.eslintConfig !== undefined
  )
}

/** A program that the project has installed for itself. */
function ownProgram(folder: string, name: string, args: string): string | null {
  const program = join('node_modules', '.bin', name)
  return existsSync(join(folder, program)) ? `${program} ${args}` : null
}

async function onPythonFiles(call: string, { folder, path }: Project): Promise<string | Part | null> {
  const isPython = (name: string) => name.endsWith('.py')
  const rules = { maxFiles: LINT_PY_FILES_CAP, wants: isPython }
  const { files, isComplete } = (await isFolder(join(folder, path)))
    ? await collectFiles(join(folder, path), rules)
    : { files: [''], isComplete: true }
  const [program = ''] = call.split(' ')
  if (files.length === 0 || !(await versionOf(program))) return null
  const command = [call, ...files.map((file) => embedPathArg(join(path, file)))].join(' ')
  return isComplete ? command : { command, note: `Only ${files.length} Python files were looked at.` }
}
