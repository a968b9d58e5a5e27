import { readdirSync } from 'node:fs'
import { asString } from '../../toolkit/args.ts'
import type { ToolArgs, ToolContext, ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { embedPathArg } from '../../toolkit/quoting.ts'
import { findProjectTool, type ProjectTool, runProjectTool } from './projectRun.ts'

interface Framework extends ProjectTool {
  /** Runs all tests, or those that `spec`, one word of a shell, names. */
  command(spec: string): string
  /** Numbers in the output, to be added up. */
  passed: RegExp
  failed: RegExp
}

const hasFile = (name: RegExp) => (folder: string) => readdirSync(folder).some((file) => name.test(file))

const FRAMEWORKS: Record<string, Framework> = {
  playwright: {
    isIn: hasFile(/^playwright\.config\.[cm]?[jt]s$/),
    program: 'playwright',
    install: 'run "npm install --save-dev @playwright/test" in the project',
    // A report in the browser would wait there for its reader.
    command: (spec) => `npx --no-install playwright test ${spec} --reporter=list`,
    passed: /^ *(\d+) passed\b/gm,
    failed: /^ *(\d+) (?:failed|interrupted)\b/gm,
  },
  cypress: {
    isIn: hasFile(/^cypress\.(?:config\.[cm]?[jt]s|json)$/),
    program: 'cypress',
    install: 'run "npm install --save-dev cypress" in the project',
    command: (spec) => `npx --no-install cypress run ${spec && `--spec ${spec}`}`,
    passed: /│ *Passing: +(\d+)/g,
    failed: /│ *Failing: +(\d+)/g,
  },
}

/** Runs the project's tests that use it as people do. */
export async function e2eRun(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const spec = asString(args.spec).trim()
  if (!/^[\w@./*{},[\]-]*$/.test(spec))
    return coreFail(
      'e2e_run',
      '"spec" holds other characters',
      'pass the path of a test file, or a pattern for some',
    )
  const found = await findProjectTool('e2e_run', FRAMEWORKS, { asked: args.framework, dir: args.dir }, ctx)
  if ('output' in found) return found
  const { folder, tool } = found
  const command = tool
    .command(spec && embedPathArg(spec))
    .replace(/ +/g, ' ')
    .trim()
  return runProjectTool(
    'e2e_run',
    { folder, tool, command, title: 'Run end-to-end tests' },
    ctx,
    (output) => {
      const [passed, failed] = [sumOf(tool.passed, output), sumOf(tool.failed, output)]
      return passed === null && failed === null ? null : `${passed ?? 0} passed, ${failed ?? 0} failed`
    },
  )
}

/** Null when nothing was found. */
function sumOf(number: RegExp, output: string): number | null {
  const found = [...output.matchAll(number)]
  return found.length === 0 ? null : found.reduce((sum, [, count]) => sum + Number(count), 0)
}
