/*
 * Runs a linter that the project already has and reports how much it found. findLinter picks the
 * command and the patterns for its findings, approveAndRunCaptured runs it, and the patterns are
 * counted in the output. Findings alone still make a successful outcome; only a run that breaks is
 * a failure.
 */
import { relative } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { approveAndRunCaptured } from '../shell/approveAndRun.ts'
import { findLinter } from './linters.ts'

const LINT_TIMEOUT_MS = 90_000
/**
 * Counting uses this larger capture, since eslint prints its totals at the end, which may lie
 * beyond the part that is shown.
 */
const LINT_INTERNAL_OUTPUT_CAP = 400_000
const LINT_OUTPUT_CAP = 6000

/** Has the project's own linter look at a file, a folder or everything. */
export async function lintCheck(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const target = (await writeTarget(args.path, ctx)) || ctx.workspace
  const found = await findLinter({ folder: ctx.workspace, path: relative(ctx.workspace, target) })
  if (!found)
    return coreFail(
      'lint_check',
      'no linter found: looked for eslint and TypeScript (a configuration, and the program in node_modules), ruff or flake8 with Python files, and cargo clippy',
      'install one, such as "npm install --save-dev eslint" or "pip install ruff", then retry',
    )
  const { linter, command, note } = found
  const run = await approveAndRunCaptured(command, ctx, {
    title: 'Run linter',
    timeoutMs: LINT_TIMEOUT_MS,
    maxOutput: LINT_INTERNAL_OUTPUT_CAP,
  })
  // A result with "ok" is already a finished outcome, with no output to count.
  if ('ok' in run) return run

  // Colour codes would stand between the characters that the patterns expect.
  const output = stripVTControlCharacters(run.output)
  const [errors, warnings] = [countOf(linter.errors, output), countOf(linter.warnings, output)]
  const shown = output.slice(0, LINT_OUTPUT_CAP) + (output.length > LINT_OUTPUT_CAP ? '\n… [truncated]' : '')
  // To find something is the work of a linter; to end with an error and no finding is a fault of its own.
  if (run.exitCode < 0 || (run.exitCode !== 0 && errors + warnings === 0))
    return coreFail(
      'lint_check',
      `the linter itself failed (exit code ${run.exitCode}): ${command}`,
      'mend its configuration as its output says, then retry',
      shown,
    )
  return ok(
    [`${errors} error(s), ${warnings} warning(s): ${command}`, note, shown].filter(Boolean).join('\n'),
  )
}

/**
 * "(3 errors, 1 warning)" counts 3 through its captured number; a pattern without a group, as for
 * tsc, counts 1 for each match. matchAll throws unless the pattern has the g flag.
 */
const countOf = (finding: RegExp, output: string): number =>
  [...output.matchAll(finding)].reduce((sum, [, count]) => sum + (count === undefined ? 1 : Number(count)), 0)
