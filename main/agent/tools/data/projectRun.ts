import { stripVTControlCharacters } from 'node:util'
import { isFolder } from '../../../services/files/isFolder.ts'
import { shapeLogOutput } from '../../engine/context/logShape.ts'
import { fail, ok, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, notInstalled } from '../../toolkit/failures.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { approveAndRunCaptured } from '../shell/approveAndRun.ts'

const TIMEOUT_MS = 600_000
const MAX_OUTPUT = 200_000

/** What a project is made with, and what that does for it. */
export interface ProjectTool {
  /** Whether the files of a folder show it. */
  isIn(folder: string): boolean
  /** Its program, and how to install it. */
  program: string
  install: string
}

/** The folder of a project, and the tool that is asked for or that its files show; else the answer that says why not. */
export async function findProjectTool<Tool extends ProjectTool>(
  name: string,
  tools: Readonly<Record<string, Tool>>,
  { asked, dir }: { asked: unknown; dir: unknown },
  ctx: ToolContext,
): Promise<{ folder: string; tool: Tool } | ToolOutcome> {
  const folder = (await writeTarget(dir, ctx)) || ctx.workspace
  if (!(await isFolder(folder))) return fail(`${name}: not a folder: ${folder}`)
  const known = Object.entries(tools).filter(
    ([key]) => typeof asked !== 'string' || [key, 'auto'].includes(asked),
  )
  const tool = known.map(([, each]) => each).find((each) => each.isIn(folder))
  if (tool) return { folder, tool }
  return coreFail(
    name,
    `nothing of ${known.map(([key]) => key).join(', ')} was found in ${folder}`,
    `pass "dir" when the project lies deeper, or set one up: ${known.map(([, each]) => each.install).join('; ')}`,
  )
}

/** Asks for the tool's command and runs it. `summary` tells how it went; null when the output doesn't say. */
export async function runProjectTool(
  name: string,
  { folder, tool, command, title }: { folder: string; tool: ProjectTool; command: string; title: string },
  ctx: ToolContext,
  summary: (output: string) => string | null,
): Promise<ToolOutcome> {
  const options = { title, timeoutMs: TIMEOUT_MS, maxOutput: MAX_OUTPUT, cwd: folder }
  const run = await approveAndRunCaptured(command, ctx, options)
  if ('ok' in run) return run
  const output = stripVTControlCharacters(run.output)
  if (run.exitCode !== 0 && /\bnpx canceled\b/.test(output))
    return notInstalled(name, tool.program, tool.install)
  const told = summary(output)
  if (run.exitCode === 0 && told === null)
    return fail(`${name}: ${tool.program} ended well, but its output cannot be read:\n${output.slice(-1500)}`)
  const verdict = run.exitCode === 0 ? 'OK' : `FAILED (exit code ${run.exitCode})`
  const report = [
    `${[verdict, told].filter(Boolean).join(', ')}: ${command}`,
    shapeLogOutput(ctx.sessionId, name, output, run.exitCode),
  ].join('\n')
  return run.exitCode === 0 ? ok(report) : fail(report)
}
