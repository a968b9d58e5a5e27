/*
 * Runs one shell command to its end and turns the result into what the model reads. The folder is
 * checked first, then the user is asked, then the command runs under a time limit. Its output is
 * cut to head and tail, recorded with the session's gates and shaped as a log; a non-zero exit
 * code adds a report with cause and fix.
 */
import { isFolder } from '../../../services/files/isFolder.ts'
import { shapeLogOutput } from '../../engine/context/logShape.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { pathResolveNote, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveCommand } from './approveCommand.ts'
import { failureReport } from './commandFailure.ts'
import { runWhereAllowed } from './runWhereAllowed.ts'

/** Enough for the log of a long build, whose real error stands at its end. */
const CAPTURE_CAP = 4 * 1024 * 1024
/**
 * Head and tail make 95,000 characters, so a cut output stays below the cap even with the marker
 * between them.
 */
const SHOWN_CAP = 100_000
const SHOWN_HEAD = 60_000
const SHOWN_TAIL = 35_000

const MAX_SECONDS = 600
const DEFAULT_SECONDS = 120
/** Builds and tests: they get the whole time unless the call says otherwise. */
const LONG_COMMAND =
  /(?:^|&&|[;|])\s*(?:npm|pnpm|yarn|bun)\s+(?:run\s+)?(?:build|test|compile|check|verify)\b|(?:^|&&|;)\s*(?:tsc|npx tsc|(?:vite|next|go) build|cargo (?:build|test)|gradlew?|mvn|make|cmake|pytest|python -m pytest)\b/i

const TITLES = { safe: 'Run command', warn: 'Run risky command', danger: 'Run DANGEROUS command' }

/** One shell command that ends by itself: asked for, run, and explained when it fails. */
export async function runCommand(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const command = asString(args.command).trim()
  if (command === '') {
    return fail(
      'Missing required parameter: command. Re-emit the call with "command" set to the shell command to run.',
    )
  }
  const askedCwd = asString(args.cwd).trim()
  const cwd = askedCwd === '' ? ctx.workspace : resolveInWorkspace(askedCwd, ctx)
  const note = pathResolveNote(askedCwd, cwd, ctx)
  if (!(await isFolder(cwd))) {
    return fail(
      `Working directory does not exist or is not a directory: ${cwd}${note}\nFix: pass cwd as an existing folder (absolute, ~/..., or relative to the workspace "${ctx.workspace}"), or omit cwd to run in the workspace.`,
    )
  }

  if (!(await approveCommand(command, cwd, TITLES, ctx))) return denied(ctx)

  const startedAt = Date.now()
  const run = await runWhereAllowed(command, cwd, {
    timeoutMs: timeLimitMs(command, args.timeout_seconds),
    signal: ctx.signal,
    maxOutput: CAPTURE_CAP,
  })
  // Nothing was executed, so there is no exit code to record and no failure to diagnose.
  if (!run.ran) return fail(run.output)
  const { output, exitCode, captureCap } = run
  const durationMs = Date.now() - startedAt
  const kept = headAndTail(output)
  // A session without gates skips the record. The gates get the cut output, not the whole capture.
  getRunGates(ctx.sessionId)?.recordCommand({ command, exitCode, output: kept, durationMs })
  const shown = shapeLogOutput(ctx.sessionId, 'run_command', kept, exitCode)

  if (exitCode === 0) return ok(`${shown}\n[exit code: 0]`)
  // An empty note means that there is no path resolution to explain, so the report leaves it out.
  const relativeCwd = note === '' ? undefined : askedCwd
  // The report gets the uncut output too, so that its diagnosis can find a message that fell into
  // the omitted middle.
  return fail(await failureReport({ command, cwd, relativeCwd, output, shown, exitCode, captureCap }))
}

function timeLimitMs(command: string, asked: unknown): number {
  const usual = LONG_COMMAND.test(command) ? MAX_SECONDS : DEFAULT_SECONDS
  const seconds = asNumber(asked ?? undefined, usual)
  // Keeps the limit between 1 and 600 seconds: 0 becomes 1000 ms, and 900 becomes 600,000 ms.
  return Math.min(Math.max(seconds, 1), MAX_SECONDS) * 1000
}

/** The beginning says what ran, the end how it went. */
function headAndTail(output: string): string {
  if (output.length <= SHOWN_CAP) return output
  return [
    output.slice(0, SHOWN_HEAD),
    '… [output truncated — middle omitted; TAIL (where errors usually live) follows] …',
    output.slice(-SHOWN_TAIL),
  ].join('\n')
}
