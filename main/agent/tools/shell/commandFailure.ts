import { isRecord } from '../../../../shared/base/isRecord.ts'
import { folderText } from '../../../services/files/folderFile.ts'
import { type Diagnosis, diagnoseCommandFailure } from './failureCauses.ts'

export interface FailedCommand {
  command: string
  cwd: string
  /** What the call named as its working folder, when that was a relative path. */
  relativeCwd?: string | undefined
  /** As captured. */
  output: string
  /** As much of it as the model gets. */
  shown: string
  /** -1 when the command did not end by itself. */
  exitCode: number
  captureCap: number
}

const TAIL = 6000

/** What a model needs after a failed command: the cause, a way out, and the end of the output word for word. */
export async function failureReport(failed: FailedCommand): Promise<string> {
  const { command, cwd, relativeCwd, output, shown, exitCode, captureCap } = failed
  const resolved = relativeCwd ? ` (cwd "${relativeCwd}" resolved against workspace to "${cwd}")` : ''
  const cause = diagnoseCommandFailure(exitCode, output)
  const tail = output.slice(-TAIL)
  const wasCut = output.includes('[output truncated]')
  const cutNote = `  NOTE: this command produced more than the ${captureCap}-byte capture limit; the runtime kept the HEAD, so the true tail may be incomplete. Fix: re-run with output redirected to a file in the workspace (e.g. "command > out.log 2>&1") then read_file the end of that file.`
  return [
    `Command FAILED — exit code ${exitCode}.`,
    `  command: ${command}`,
    `  working directory: ${cwd}${resolved}`,
    `  diagnosis: ${cause.diagnosis}`,
    `  fix: ${await commandFixHint(cause, command, cwd)}`,
    `  error output (VERBATIM tail of stdout+stderr, ${tail.length} chars${wasCut ? '; runtime kept the head only' : ''}):`,
    '--- BEGIN ERROR TAIL ---',
    tail,
    '--- END ERROR TAIL ---',
    ...(wasCut ? [cutNote] : []),
    '--- full command output follows ---',
    shown,
    '--- end command output ---',
    `[exit code: ${exitCode}]`,
  ].join('\n')
}

async function commandFixHint({ kind, fix }: Diagnosis, command: string, cwd: string): Promise<string> {
  const noTestScript = await testScriptHint(command, cwd)
  const hints = [noTestScript, kind === 'missing script' && noTestScript ? null : fix?.(command, cwd)]
  return (
    hints.filter(Boolean).join(' ') ||
    'read the error output tail above, fix the reported cause, then re-run the command.'
  )
}

/** Not `npm run test:unit`, which needs no script of the name "test". */
const PACKAGE_TEST = /(?:^|&&|[;|])\s*(?:npm|pnpm|yarn|bun)\s+(?:run\s+)?test(?![\w:-])/i

/** Explains a package's test command that has nothing to run. */
async function testScriptHint(command: string, cwd: string): Promise<string | null> {
  if (!PACKAGE_TEST.test(command)) return null
  try {
    const manifest: unknown = JSON.parse(folderText(cwd, 'package.json'))
    const scripts = isRecord(manifest) && isRecord(manifest.scripts) ? manifest.scripts : {}
    if (scripts.test) return null
    return 'no test script in package.json — add one (e.g. "scripts": {"test": "..."}) or use /test <cmd> to run an arbitrary test command.'
  } catch {
    return `no package.json in ${cwd} — run this in a Node project folder, or use /test <cmd> to run an arbitrary test command.`
  }
}
