import { messageOf } from '../../shared/base/messageOf.ts'
import { logLine } from '../services/log/log.ts'

/** What is done, in a word for the log, and how. */
export type Step = [name: string, run: () => unknown]

/** One after the other. A step that fails costs what it brings, never the steps behind it. */
export async function runSteps(steps: readonly Step[]): Promise<void> {
  for (const [name, run] of steps) {
    try {
      await run()
    } catch (error) {
      logLine('error', 'boot', `${name} failed: ${messageOf(error)}`)
    }
  }
}
