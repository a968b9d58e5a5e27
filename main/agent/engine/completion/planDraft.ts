/*
 * Builds a Markdown plan draft out of the session goal, the tool tallies and the commands of a
 * run. No model is asked, so the same evidence and goal give the same text.
 */
import type { Run } from '../run/run.ts'
import { getSessionGoal } from '../session/goals.ts'
import { mostUsedTools } from './taskReport.ts'

/** What stands in for a plan that the model never wrote, from what the run has done. */
export function synthesizePlanFallback(run: Run): string {
  const topic = getSessionGoal(run.params.sessionId).goal ?? 'session task'
  const tools = mostUsedTools(run, 8).map(({ name, ok, fail }) => `- ${name} — ${ok} ok / ${fail} failed`)
  // The newest eight, still oldest first. With none, the heading and its blank line are left out
  // too.
  const commands = run.evidence.commandsRun.slice(-8)
  // The cut to 260 characters counts the whole title line, so a long goal can't swell the heading.
  return [
    `# Plan draft (harness-synthesized) — ${topic}`.slice(0, 260),
    '',
    "> The model returned no explicit plan this run. This draft is built from the run's own trace — nothing is invented.",
    '',
    '## What this run examined',
    ...(tools.length > 0 ? tools : ['- no tool calls were made']),
    ...(commands.length > 0 ? ['', '## Commands run'] : []),
    ...commands.map(({ cmd, ok }) => `- ${ok ? 'ok' : 'FAIL'}: ${cmd.slice(0, 120)}`),
    '',
    '## Next',
    '1. Review the analysis in the conversation above.',
    '2. Switch to BUILD mode (the mode strip or /build) and approve implementation.',
    '3. After the build, the engine verifies and opens the live preview automatically.',
  ].join('\n')
}
