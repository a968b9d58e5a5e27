import { withTimeout } from '../../../../shared/base/async.ts'
import type { AgentRunParams } from '../../../../shared/run/run.ts'
import { originalTaskText } from '../context/originalTask.ts'
import { type HookConfig, type HookName, loadHooks } from './config.ts'
import type { AskForHooks } from './consent.ts'
import { type HookedRun, runLifecycleHook } from './run.ts'

interface BeginningRun extends HookedRun {
  hooks: HookConfig
  readonly params: Pick<AgentRunParams, 'sessionId' | 'task' | 'messages'>
  readonly sink: { notice(kind: string, text: string): void }
}

/** Gives a run its hooks and starts the first of them. What they say reaches the user whenever it comes. */
export async function startHooks(run: BeginningRun, ask: AskForHooks): Promise<void> {
  run.hooks = await loadHooks(run.workspace, ask).catch(() => ({}))
  const { task, messages } = run.params
  const tell = async (kind: string, hook: HookName, details: object) => {
    const said = await runLifecycleHook(run, hook, details)
    if (said) run.sink.notice(kind, said)
  }
  void tell('hook:session-start', 'SessionStart', { task })
  void tell('hook:prompt', 'UserPromptSubmit', { prompt: originalTaskText(messages) || task })
}

const atWork = new Set<Promise<string>>()

/** Starts the last hooks of a run. Nobody hears what they say: the run is over. */
export function startEndHooks(run: HookedRun, outcome: string): void {
  for (const hook of ['Stop', 'SessionEnd'] as const) {
    const work = runLifecycleHook(run, hook, { outcome })
    atWork.add(work)
    void work.finally(() => atWork.delete(work))
  }
}

/** For a program that ends with its run: a hook that nobody reads from breaks off. It waits for 10 seconds at most. */
export async function endHooksDone(): Promise<void> {
  await withTimeout(Promise.all(atWork), 10_000, 'LATE').catch(() => {})
}
