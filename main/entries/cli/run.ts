import { randomUUID } from 'node:crypto'
import type { AgentIO, AgentRunParams } from '../../../shared/run/run.ts'
import { runAgent } from '../../agent/engine/run/runAgent.ts'
import { readTaskArgs, type TaskOptions, USAGE } from './args.ts'
import { dim, red } from './colours.ts'
import { answerWatch, silenceWatch } from './misgivings.ts'
import { figures, lineOf } from './print.ts'

/** Has the agent work on a task and answers with the exit status. */
export async function runTask(args: readonly string[]): Promise<number> {
  const options = readTaskArgs(args)
  if (!options.task) {
    process.stderr.write(USAGE)
    return 2
  }
  const startedAt = Date.now()
  const { model, mode, workspace, maxPrint } = options
  process.stderr.write(`${dim(`varova · ${model} · mode=${mode} · ${workspace}`)}\n`)

  let failed = false
  const waitingFor = silenceWatch(model)
  const wrongWith = answerWatch()
  const io: AgentIO = {
    send(event) {
      if (event.type === 'error') failed = true
      process.stdout.write(
        event.type === 'message_end' ? figures(event, Date.now() - startedAt) : lineOf(event, maxPrint),
      )
      const wait = waitingFor(event)
      if (wait) process.stderr.write(`${dim(wait)}\n`)
      const fault = failed ? '' : wrongWith(event)
      if (!fault) return
      failed = true
      process.stdout.write(`\n${red(`ERROR: ${fault}`)}\n`)
    },
    // Whoever starts the agent here has nobody to ask.
    getDecision: async (requestId) => ({ requestId, action: 'allow' }),
    isAborted: () => false,
    onFetchSignal: (listen) => listen(interruption()),
  }
  await runAgent(paramsOf(options), io)
  return failed ? 1 : 0
}

/**
 * Fires when the program is interrupted, which ends it right after. The agent's commands lead process groups of their
 * own: the interrupt of a terminal does not reach them.
 */
function interruption(): AbortSignal {
  const controller = new AbortController()
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      controller.abort()
      process.kill(process.pid, signal)
    })
  }
  return controller.signal
}

function paramsOf(options: TaskOptions): AgentRunParams {
  const { task, provider, model, mode, workspace, apiKey, baseUrl, images } = options
  return {
    task: 'chat',
    sessionId: `cli-${randomUUID()}`,
    messages: [
      {
        id: randomUUID(),
        role: 'user',
        from: 'user',
        content: task,
        timestamp: Date.now(),
        ...(images.length > 0 && { images }),
      },
    ],
    model: { provider, model },
    mode,
    workspace,
    apiKey,
    baseUrl,
  }
}
