import { reviewWorkingDiff } from '../../gates/review/review.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { runSubagentBackground } from '../subagents/background.ts'
import { runSubagent } from '../subagents/inline.ts'
import type { Run } from './run.ts'
import { makeCtx } from './toolContext.ts'

/**
 * What the tools of the user's conversation work with: they may start passes of their own. It stands apart from
 * `makeCtx`, which those passes build on.
 */
export function passContext(run: Run): ToolContext {
  const { workspace, signal, params, creds, tuning } = run
  return {
    ...makeCtx(run),
    runSubagent: (agentId, description, prompt) => runSubagent(run, { agentId, description, prompt }),
    runSubagentBackground: (agentId, description, prompt) =>
      runSubagentBackground(run, { agentId, description, prompt }),
    reviewDiff: () =>
      reviewWorkingDiff(
        workspace,
        { model: params.model, ...creds },
        { signal, maxRetries: tuning.maxRetries },
      ),
  }
}
