import type { ScheduleJob } from '../../../shared/schedule.ts'
import { runWhereAllowed } from '../../agent/tools/shell/runWhereAllowed.ts'
import { detectProjectTestCommand } from '../../services/projectTests.ts'

const LIMIT_MS = 150_000

export type Verdict = 'verified' | 'gate-failed' | 'no-suite' | 'unverified'

/** Whether the project's own tests agree that the work is done. Whoever only reads has nothing to prove. */
export async function proofGate({ mode, workspace }: ScheduleJob, signal: AbortSignal): Promise<Verdict> {
  if (mode === 'read') return 'no-suite'
  try {
    const tests = await detectProjectTestCommand(workspace)
    if (!tests) return 'no-suite'
    const options = { timeoutMs: LIMIT_MS, signal, maxOutput: 1000 }
    const { ran, exitCode } = await runWhereAllowed(tests.command, workspace, options)
    if (!ran) return 'unverified'
    return exitCode === 0 ? 'verified' : 'gate-failed'
  } catch {
    return 'unverified'
  }
}

/** How the list tells of a job that says it has succeeded. The beginnings of what it says differ in length. */
export const MESSAGES: Readonly<Record<Verdict, (summary: string) => string>> = {
  verified: (summary) => `[proof gate: verified] ${summary.slice(0, 270)}`,
  'no-suite': (summary) => summary.slice(0, 300),
  unverified: (summary) => `[proof gate: unverified] ${summary.slice(0, 274)}`,
  'gate-failed': (summary) =>
    `[proof gate] automation claims done but the test suite FAILED — suppressed. ${summary.slice(0, 120)}`,
}
